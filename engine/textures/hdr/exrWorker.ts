import { decodeEXR } from "./decodeEXR";

self.onmessage = ({ data: file }: MessageEvent<ArrayBuffer>) => {
  try {
    const decoded = decodeEXR(file);
    self.postMessage(decoded, { transfer: [decoded.data.buffer] });
  } catch (error) {
    self.postMessage(error instanceof Error ? error : new Error(String(error)));
  }
};
