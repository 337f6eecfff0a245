import { expect, test } from "vitest";
import { networkOf } from "./limits.ts";

test("a household counts once, however its address is written", () => {
  const households = [
    [
      "192.0.2.7",
      "::ffff:192.0.2.7",
      "::ffff:c000:207",
      "0:0:0:0:0:FFFF:192.0.2.7",
      "192.0.2.7:5123",
      "64:ff9b::c000:207",
    ],
    ["2001:db8:1:200::1", "2001:0DB8:1:2ff:1:2:3:4", "[2001:db8:1:2ab::9]:443", "2001:db8:1:2ab::9%eth0"],
    ["2001:db8:1:300::1"],
    ["2001:db8::", "2001:db8:0:1::"],
    ["2002:c000:208:1::1", "192.0.2.8"],
  ];
  const counted = households.map((addresses) => new Set(addresses.map(networkOf)));
  expect(counted.map(({ size }) => size)).toEqual(households.map(() => 1));
  expect(new Set(counted.flatMap((networks) => [...networks])).size).toBe(households.length);
});
