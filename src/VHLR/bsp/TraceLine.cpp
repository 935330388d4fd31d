// Which pieces of a line are visible: in every cell that it reaches, it is tried against the cell's faces in their order.
#include <algorithm>
#include <cmath>
#include <utility>

#include "VHLR/bsp/FragmentCover.h"
#include "VHLR/bsp/GBspTreeVhlr.h"
#include "VHLR/bsp/OcclusionRules.h"
#include "VHLR/bsp/PageBox.h"
#include "VHLR/bsp/PageTolerances.h"
#include "VHLR/bsp/PlanarClipping.h"
#include "VHLR/printing/TracingPumps.h"

namespace {

// Bounds the depth of the stack. Pieces beyond it wait in m_deferred instead.
constexpr int MAX_NESTED_CALLS = 100;

// Fractions are measured along the major axis of the line.
XYZ getPointAt(GLineVhlr const& line, double fraction) {
  // The end is returned as it is, since computing it could round to a slightly different point and
  // open a gap.
  return fraction == 1 ? line.m_p1 : line.m_p0 + fraction * (line.m_p1 - line.m_p0);
}
double getParamAt(GLineVhlr const& line, double fraction) {
  return fraction == 1 ? line.m_t1 : line.m_t0 + (line.m_t1 - line.m_t0) * fraction;
}
// The line must have an extent along its major axis. From 2 to 10, the coordinate 4 gives 2 / 8 =
// 0.25.
double getFractionAt(GLineVhlr const& line, double coordinate) {
  double const first = line.m_p0[line.m_axis];
  return (coordinate - first) / (line.m_p1[line.m_axis] - first);
}

// The points and the parameters are taken at the same fractions, so they stay matched however
// often a piece is split.
Owner<GLineVhlr> makePiece(GLineVhlr const& line, double from, double to) {
  return Owner<GLineVhlr>(
      new GLineVhlr(line, getPointAt(line, from), getPointAt(line, to), getParamAt(line, from), getParamAt(line, to)));
}

void tint(GLineVhlr& line, uint32_t faceColor) {
  line.m_color = blendColors(line.m_color, faceColor);
  ++line.m_numTransparent;
}

// Follows one clipped line through the sorted faces of a leaf. Each face lets a piece pass, splits
// it, tints it or drops it; what gets past the last face goes to the pump. The pump and the list
// are only referred to and must outlive the tracer.
class LeafTracer {
 public:
  LeafTracer(PumpTracing& pump, OccluderList const& occluders) : m_pump(pump), m_occluders(occluders) {}

  void trace(Owner<GLineVhlr> line) {
    traceLineInLeaf(std::move(line), /*start=*/0, MAX_NESTED_CALLS);
    // Each waiting piece starts with a full budget. The last one in is taken first, so pieces
    // needn't reach the pump in their order along the line.
    while (!m_deferred.empty()) {
      // Moved out before tracing, which may append to the array and so move its elements.
      DeferredLine next = std::move(m_deferred.back());
      m_deferred.remove(m_deferred.size() - 1);
      traceLineInLeaf(std::move(next.m_piece), next.m_start, MAX_NESTED_CALLS);
    }
  }

 private:
  // A piece that waits, and the first face that it is still to be tried against.
  struct DeferredLine {
    Owner<GLineVhlr> m_piece;
    int m_start = 0;
  };

  // How a piece runs to the plane of a face.
  enum Course { IN_FRONT, BEHIND, THROUGH };

  // What the outline of a face covers of a piece, along its major axis.
  struct HiddenInterval {
    // Coordinates and not fractions, the lower one first.
    double m_ends[2];
    bool m_onEdge;  // of the face, which lies on that side
    int m_side;
  };

  // Faces before start have been dealt with. Every split hands its parts on with a smaller budget
  // and leaves the loop, so a piece is never used after it was divided.
  void traceLineInLeaf(Owner<GLineVhlr> piece, int start, int budget) {
    if (budget < 0) {
      m_deferred.append({std::move(piece), start});
      return;
    }
    // Too short to be split; it is kept or dropped as a whole.
    if (piece->m_isShort) return traceShortLine(std::move(piece), start);

    GViewportAttrVhlr const& viewport = piece->m_attr->getViewportAttr();
    double const tolerance = viewport.m_xyTolerance;
    PageBox const box(*piece, tolerance);
    // The tolerance widens the range at its upper end only.
    double const minZ = piece->getMinZ(), maxZ = piece->getMaxZ() + viewport.m_depthTolerance;
    for (int i = start; i < m_occluders.size(); ++i) {
      GBspTreeObjVhlr const& face = *getOccluder(m_occluders, i);
      if (!box.meets(face)) continue;
      bool const sameElement =
          piece->m_attr->m_style == 1 && haveSameElement(*face.getAttr()->m_elementAttr, *piece->m_attr->m_elementAttr);
      int const occlusion = classifyLineDepth(*piece, face, minZ, maxZ, sameElement);
      if (occlusion == OCCLUSION_NONE) continue;

      double crossing = 0;
      bool startsInFront = false;
      // A face that is in front as a whole needs no plane test; the piece counts as behind it at
      // once.
      Course const course =
          occlusion == OCCLUSION_IN_FRONT ? BEHIND : getCourse(*piece, face, sameElement, &crossing, &startsInFront);
      if (course == IN_FRONT) continue;
      if (course == THROUGH) {
        // The part behind is tried against the same face again, now for its outline. The part in
        // front is done with this face and goes on with the next.
        Owner<GLineVhlr> behind = makePiece(*piece, 0, crossing), inFront = makePiece(*piece, crossing, 1);
        // The names fit a piece that starts behind the plane; otherwise the two halves change
        // places.
        if (startsInFront) behind.swap(inFront);
        traceLineInLeaf(std::move(behind), i, budget - 1);
        traceLineInLeaf(std::move(inFront), i + 1, budget - 1);
        return;
      }
      HiddenInterval interval;
      // Without a hidden interval the piece goes on whole to the next face.
      if (!face.hideLine(piece.get(), tolerance, interval.m_ends, &interval.m_onEdge, &interval.m_side)) continue;
      return splitAtHiddenInterval(*piece, face, interval, sameElement, i + 1, budget - 1);
    }
    m_pump.push(std::move(piece));
  }

  // The crossing is a fraction of the piece, and at least SHORT_LINE away from its ends.
  static Course getCourse(GLineVhlr const& piece, GBspTreeObjVhlr const& face, bool sameElement, double* crossing,
                          bool* startsInFront) {
    double const tolerance = piece.m_attr->getViewportAttr().m_depthTolerance;
    double distance0, distance1;
    int const side0 = getPointSide(face, piece.m_p0, tolerance, &distance0);
    int const side1 = getPointSide(face, piece.m_p1, tolerance, &distance1);
    // A piece that lies in the plane counts as in front, unless it belongs to the element of the
    // face. Then it falls through to BEHIND and is tried against the outline.
    if (side0 >= 0 && side1 >= 0 && !(sameElement && side0 == 0 && side1 == 0)) return IN_FRONT;
    if (side0 <= 0 && side1 <= 0) return BEHIND;

    // In perspective, an end may count as in front although it lies behind the plane, which is then met beyond the piece.
    double const fraction = std::min(1.0, std::abs(distance0 / (distance0 - distance1)));
    double const extent = piece.m_p1[piece.m_axis] - piece.m_p0[piece.m_axis];
    // A crossing this close to an end would leave a tiny piece, so the whole piece takes the side
    // of its far end. Distances 3 and -1 cross at 0.75; with an extent of 10 that is 7.5 from the
    // start and 2.5 from the end.
    if (std::abs(fraction * extent) < SHORT_LINE) return side1 > 0 ? IN_FRONT : BEHIND;
    if (std::abs((1 - fraction) * extent) < SHORT_LINE) return side0 > 0 ? IN_FRONT : BEHIND;
    *crossing = fraction;
    *startsInFront = side0 > 0;
    return THROUGH;
  }

  // Up to SHORT_LINE of what is visible goes with the hidden part.
  void splitAtHiddenInterval(GLineVhlr const& piece, GBspTreeObjVhlr const& face, HiddenInterval const& interval,
                             bool sameElement, int start, int budget) {
    // Taken as the lower and the upper end, so the piece has to run upwards along its major axis.
    double const first = piece.m_p0[piece.m_axis], last = piece.m_p1[piece.m_axis];
    auto const [hiddenFrom, hiddenTo] = interval.m_ends;
    // For a piece from 0 to 10 hidden from 4 to 7, the fractions 0 to 0.4 and 0.7 to 1 go on as
    // visible. The clamps hold the cuts to the piece where the interval lies beyond it.
    if (hiddenFrom - SHORT_LINE > first)
      traceLineInLeaf(makePiece(piece, 0, std::min(1.0, getFractionAt(piece, hiddenFrom))), start, budget);
    if (last > hiddenTo + SHORT_LINE)
      traceLineInLeaf(makePiece(piece, std::max(0.0, getFractionAt(piece, hiddenTo)), 1), start, budget);

    uint32_t const coverColor = getCoverColor(piece, face, interval);
    bool const isTransparent = getTransparency(coverColor) != 0;
    // Here the covered part ends for good. It goes on behind a transparent face, tinted, and
    // untinted behind an opaque face of its own element unless it runs on the edge.
    if (!isTransparent && (interval.m_onEdge || !sameElement)) return;
    double const from = std::max(first, hiddenFrom), to = std::min(last, hiddenTo);
    // Also true when the interval doesn't meet the piece at all, as the difference is then
    // negative.
    if (!(to - from > SHORT_LINE)) return;
    Owner<GLineVhlr> covered = makePiece(piece, getFractionAt(piece, from), getFractionAt(piece, to));
    if (isTransparent) tint(*covered, coverColor);
    traceLineInLeaf(std::move(covered), start, budget);
  }

  // On an edge, that of the clearer one of the faces on its two sides.
  static uint32_t getCoverColor(GLineVhlr const& piece, GBspTreeObjVhlr const& face, HiddenInterval const& interval) {
    // The face lies on m_side, so the other face is looked up on the opposite side. Its colour
    // counts only if it was met and is more transparent.
    uint32_t const color = face.getAttr()->m_color;
    if (!interval.m_onEdge || interval.m_side == 0) return color;
    GLineVhlr::SideFace const& other = interval.m_side < 0 ? piece.m_positiveSide : piece.m_negativeSide;
    return other.m_isMet && getTransparency(other.m_color) > getTransparency(color) ? other.m_color : color;
  }

  // Its middle decides.
  void traceShortLine(Owner<GLineVhlr> piece, int start) {
    // There are no splits here: the first opaque face over this point drops the whole line, and
    // transparent ones tint all of it.
    XYZ const middle = 0.5 * piece->m_p0 + 0.5 * piece->m_p1;
    for (int i = start; i < m_occluders.size(); ++i) {
      GBspTreeObjVhlr const& face = *getOccluder(m_occluders, i);
      if (!coversPoint(face, *piece, middle)) continue;
      uint32_t const color = face.getAttr()->m_color;
      if (getTransparency(color) == 0) return;
      tint(*piece, color);
    }
    m_pump.push(std::move(piece));
  }

  // The cheap tests come first: the box, the attributes and the depth range, then the plane, and
  // the outline last.
  static bool coversPoint(GBspTreeObjVhlr const& face, GLineVhlr const& piece, XYZ const& p) {
    GViewportAttrVhlr const& viewport = piece.m_attr->getViewportAttr();
    if (!PageBox(p, viewport.m_xyTolerance).meets(face)) return false;
    int occlusion = classifyLineAttr(*piece.m_attr, *face.getAttr());
    // In perspective the depth range isn't used, and the side of the plane has to decide.
    if (occlusion == OCCLUSION_BY_DEPTH && !piece.m_isPerspective) {
      if (face.getMaxZ() < p.z) return false;
      if (face.getMinZ() > p.z + viewport.m_depthTolerance) occlusion = OCCLUSION_IN_FRONT;
    }
    if (occlusion == OCCLUSION_NONE) return false;
    double distance;
    bool const isInFront =
        occlusion == OCCLUSION_IN_FRONT || getPointSide(face, p, viewport.m_depthTolerance, &distance) == -1;
    return isInFront && face.isPointInside(p);
  }

  PumpTracing& m_pump;
  OccluderList const& m_occluders;
  Arr<DeferredLine> m_deferred;
};

// The piece of the line in the cell; null when there is none.
Owner<GLineVhlr> clipToCell(GLineVhlr const& line, GBspTreeCell const& cell) {
  // When the line is cut, the clipped ends are used as they are, and only the parameters are
  // worked out from their places along the major axis.
  XYZ first, last;
  switch (clipLineToCell(line, cell, first, last)) {
    case CLIP_NOTHING:
      return nullptr;
    case CLIP_ALL:
      return makePiece(line, 0, 1);
  }
  int const axis = line.m_axis;
  double const from = getFractionAt(line, first[axis]), to = getFractionAt(line, last[axis]);
  return Owner<GLineVhlr>(new GLineVhlr(line, first, last, getParamAt(line, from), getParamAt(line, to)));
}

}

// The whole line is handed down and cut only in the leaves, so rounding doesn't add up from level
// to level. Where it crosses a split, both children trace it, each for its own cell.
void GBspTreeVhlr::traceLineNode(PumpTracing& pump, GLineVhlr const& line, GBspTreeNode const& node,
                                 GBspTreeCell const& cell) const {
  if (!node.isLeaf()) {
    int const sides = line.getSplitSides(cell);
    if (sides & SPLIT_LOW) traceLineNode(pump, line, node.getChild(0), cell.getChild(0));
    if (sides & SPLIT_HIGH) traceLineNode(pump, line, node.getChild(1), cell.getChild(1));
    return;
  }
  Owner<GLineVhlr> piece = clipToCell(line, cell);
  if (!piece) return;
  // Nothing can hide the piece here, so it goes to the pump untested.
  if (node.m_objects.empty())
    pump.push(std::move(piece));
  else
    LeafTracer(pump, node.m_objects).trace(std::move(piece));
}
