// Builds the page and the two servers into dist/.
import { build } from "vite";

await build({ logLevel: "warn" });
await build({ logLevel: "warn", configFile: "server/vite.config.ts" });
