// On its way to its side, each line sweeps over a strip. What bounds all strips together is left of the sides.
#include "curves/loops/SidesBeyondStrips.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/LoopSurroundings.h"
#include "pictor/curves/analytic/GLine.h"
#include "regions/maker/RegionMaker.h"

namespace {

struct MovedLine {
  int number;
  XYZ start, move;
};

// To the left, seen against the plane's normal. Those too short for a strip are left out.
std::vector<MovedLine> moveLines(CurveLoop const& lines, double distance, Plane const& plane) {
  std::vector<MovedLine> moved;
  for (int i = 0; i < lines.numCurves(); ++i) {
    GCurve const& line = *lines.getCurves()[i];
    if (line.isTooShort()) continue;
    XYZ start, along, aside;
    line.evaluate(true, 0, start, nullptr, nullptr, along);
    if (vecCrossUnit(plane.getNorm(), along, aside)) return {};
    moved.push_back({i, plane.projectPntToPlane(start), aside * distance});
  }
  return moved;
}

// Where the side of a line ends at a corner of the loop. Sides that part there are extended until they meet.
XYZ findEndOfSide(XYZ const& corner, XYZ const& move, XYZ const& moveOfNeighbour, XYZ const& towardsNeighbour) {
  bool const part = vecDot(moveOfNeighbour, towardsNeighbour) > 0;
  if (!part || vecsAreParallelApprox(move, moveOfNeighbour) < 0) return corner + move;
  return corner + (move + moveOfNeighbour) * (1 / (1 + vecDot(move, moveOfNeighbour) / vecDot(move, move)));
}

OwnerArr<CurveLoop> makeStrip(MovedLine const& before, MovedLine const& line, MovedLine const& after) {
  XYZ const along = after.start - line.start;
  XYZ const corners[] = {findEndOfSide(line.start, line.move, before.move, -along),
                         findEndOfSide(after.start, line.move, after.move, along), after.start, line.start};
  RegionCurveType const types[] = {RCT_RIGHT_SIDE, RCT_END_CAP, RCT_OTHER, RCT_START_CAP};
  OwnerArr<CurveLoop> strip;
  strip.append(new CurveLoop(/*open=*/false));
  for (int i = 0; i < 4; ++i) strip[0]->append(new GLine(corners[i], corners[(i + 1) % 4], types[i]));
  return strip;
}

bool addStrips(std::vector<MovedLine> const& lines, RegionMaker& maker) {
  size_t const count = lines.size();
  for (size_t i = 0; i < count; ++i) {
    int number = lines[i].number;  // which the side gets, as the first curve of its strip
    HostOrLinkElementId const element(ElementId(-1), ElementId(number + 1));
    OwnerArr<CurveLoop> const strip = makeStrip(lines[(i + count - 1) % count], lines[i], lines[(i + 1) % count]);
    if (maker.addRegion(strip, element, /*keepCurveTypes=*/true, number)) return false;
  }
  return true;
}

struct Piece {
  int number;  // of the line from whose side it is
  XYZ start, end;
};

// Those on the border of a place that the strips leave free. None for a place on the other side of the loop: strips that are
// longer than the loop is wide stick out there.
std::vector<Piece> getPieces(CurveLoop const& border, RegionMaker const& maker, LoopSurroundings const& surroundings) {
  std::vector<Piece> pieces;
  for (Owner<GCurve> const& curve : border.getCurves()) {
    RegionCurveType type;
    SeedCurveRec const* const seed = maker.findSeedOfTag(curve->getTag(), &type);
    if (!seed || type != RCT_RIGHT_SIDE) continue;
    if (surroundings.bury(*curve)) return {};
    Piece& piece = pieces.emplace_back();
    piece.number = seed->m_majorIndex;
    curve->getEnds(piece.start, piece.end);
  }
  return pieces;
}

// A side may come in several pieces, with others between them that run out of its line by a trace. Leaves each once.
std::vector<int> joinPieces(std::vector<Piece> pieces) {
  for (size_t numDone = 0; numDone < pieces.size();) {
    Piece const& side = pieces.front();
    GLine const line(side.start, side.end);
    auto const end = std::find_if(pieces.begin() + 1, pieces.end(),
                                  [&](Piece const& piece) { return line.pntLineDist(piece.start) > OUT_OF_LINE; });
    auto const next =
        std::find_if(pieces.begin() + 1, end, [&](Piece const& piece) { return piece.number == side.number; });
    if (next != end) {
      pieces.erase(pieces.begin(), next);
      numDone = 0;
    } else {
      std::rotate(pieces.begin(), pieces.begin() + 1, pieces.end());
      ++numDone;
    }
  }
  std::vector<int> sides;
  for (Piece const& piece : pieces) sides.push_back(piece.number);
  return sides;
}

}

std::vector<int> findSidesBeyondStrips(CurveLoop const& lines, double distance, XYZ const& normal,
                                       LoopSurroundings const& surroundings) {
  if (std::abs(distance) < CurveLoop::getGapTol()) return {};
  // Seen from here, all sides lie to the left of their lines.
  XYZ origin;
  lines.first()->getEnd(0, origin);
  Plane const plane(distance > 0 ? -normal : normal, origin);
  std::vector<MovedLine> const moved = moveLines(lines, std::abs(distance), plane);
  RegionMaker maker(plane);
  if (moved.empty() || !addStrips(moved, maker) || maker.resolveRegions()) return {};

  std::vector<Piece> found;
  for (int i = 0; i < maker.numRegions(); ++i) {
    LoopRegion const& region = *maker.getLoopRegion(i);
    for (int k = 0; k < region.numLoops(); ++k) {
      std::vector<Piece> pieces = getPieces(*region.getLoop(k), maker, surroundings);
      if (pieces.empty()) continue;
      if (!found.empty()) return {};
      found = std::move(pieces);
    }
  }
  std::vector<int> sides = joinPieces(std::move(found));
  std::rotate(sides.begin(), std::min_element(sides.begin(), sides.end()), sides.end());  // from the first line on
  return sides;
}
