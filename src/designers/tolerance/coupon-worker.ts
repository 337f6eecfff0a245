import { solidLibrary } from "../../core/platform/solid-library.ts";
import { answerRequests } from "../../core/platform/worker-answers.ts";
import { buildCoupon, type CouponRequest } from "./coupon.ts";

answerRequests(
  async (request: CouponRequest) => buildCoupon(await solidLibrary(), request),
  ({ positions }) => [positions.buffer],
);
