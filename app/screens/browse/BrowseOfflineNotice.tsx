/*
 * Stands in for a browse list while the device is offline. It explains why nothing can be loaded
 * and leads to the downloads screen, where projects saved on the device can be opened.
 */
import { Download, WifiOff } from "lucide-react";
import { useNavigate } from "react-router";
import { Button } from "../../ui/controls/Button";
import { EmptyState } from "../../ui/feedback/EmptyState";
import {
  OFFLINE_BROWSE_UNAVAILABLE_MESSAGE,
  OFFLINE_PROJECT_NOT_DOWNLOADED_MESSAGE,
} from "./offlineMessages";

export function BrowseOfflineNotice() {
  const navigate = useNavigate();
  return (
    <EmptyState
      icon={<WifiOff />}
      title={OFFLINE_BROWSE_UNAVAILABLE_MESSAGE}
      action={
        <Button look="primary" icon={<Download />} onClick={() => void navigate("/downloads")}>
          Downloads
        </Button>
      }
    >
      {OFFLINE_PROJECT_NOT_DOWNLOADED_MESSAGE}
      <br />
      Open Downloads for projects saved on this device.
    </EmptyState>
  );
}
