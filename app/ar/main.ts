/*
 * Starts the AR page with the query of its own address.
 */
import { openArPage } from "./arPage";

void openArPage(new URLSearchParams(window.location.search));
