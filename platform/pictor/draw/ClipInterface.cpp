/*
 * Clips a filled polygon by closing it, cutting the closed line with clipPolyLine and opening the
 * result again.
 */
#include "pictor/draw/ClipInterface.h"

ClipInterface::~ClipInterface() = default;

NodeClipStatus clipPolygon(ClipInterface& clipper, Arr<double[3]> const& corners, Arr<double[3]>& out) {
  if (corners.empty()) return NodeClipOutside;
  bool const isOpen = !vecAlmostEqual(corners.front(), corners.back());
  Arr<double[3]> closed = corners, kept;
  if (isOpen) closed.append(corners.front());
  NodeClipStatus const status = clipper.clipPolyLine(closed, &kept, nullptr, nullptr, nullptr, nullptr);
  if (status != NodeClipClipped) return status;
  // A triangle goes in as four points; the repeated corner is dropped only if it was added here.
  if (isOpen && kept.size() > 1 && vecAlmostEqual(kept.front(), kept.back())) kept.remove(kept.size() - 1);
  if (kept.empty()) return NodeClipOutside;
  out.swap(kept);
  return status;
}
