/*
 * Halves the chords of cuts that pass a nearby corner of the face on the wrong side, until they no
 * longer do or the rounds run out. The corners close to the surface are gathered once, with the
 * side on which they lie, and serve for the whole list of cuts. The new points are refined to lie
 * on both surfaces before the cut is tested again.
 */
#include "intersection/faceSplitting/RefineCutsAtCorners.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

class CornersBesideSurface {
 public:
  // Those farther away than a chord may lie from its curve don't matter.
  CornersBesideSurface(Face const& face, Surface const& surface, TessEpsCntrl const& tols)
      : m_face(face), m_surface(surface) {
    for (ConstEdgeLoopIter it(&face); !it.isDone(); it.increment()) {
      UV const uv(getPntAlongLoop(it.data(), it.data()->getSide(&face), 0));
      XYZ pnt;
      double foot[2], dist = 0;
      face.evaluate(uv, pnt);
      PntWithinState const side = getSide(pnt);
      if (side != PNT_ON_BOUNDARY && !surface.projectPntToSurf(pnt, foot, &dist) && dist <= tols.getTessTol()) {
        m_corners.append({uv, side});
      }
    }
  }

  bool empty() const { return m_corners.empty(); }

  // Whether one of them lies between the cut and a chord of it.
  bool areCutOff(Arr<EdgePnt> const& pnts) const {
    for (int i = 1; i < pnts.size(); ++i) {
      UV const start(pnts[i - 1][0]), end(pnts[i][0]);
      for (Corner const& corner : m_corners)
        if (isBeside(corner.uv, start, end) && isCutOff(corner, pnts[i - 1], pnts[i])) return true;
    }
    return false;
  }

  bool findMiddle(EdgePnt const& start, EdgePnt const& end, EdgePnt* middle) const {
    *middle = EdgePnt::linCom(start, 0.5, end, 0.5);
    return !refineSurfIntPoint(m_face.getSurface(), &m_surface, (*middle)[0], (*middle)[1], (*middle)[0], (*middle)[1]);
  }

 private:
  struct Corner {
    UV uv;
    PntWithinState side;
  };

  // A failure reads as a point on the surface. The constructor then skips the corner, and
  // isCutOff() finds no match, since no collected corner has that side.
  PntWithinState getSide(XYZ const& pnt) const {
    PntWithinState side = PNT_ON_BOUNDARY;
    return m_surface.getPointPositionWithRespectToSurface(pnt, &side) ? PNT_ON_BOUNDARY : side;
  }

  // The foot of the corner on the chord must fall strictly between its ends. From (0, 0) to (2,
  // 0), a corner at (0.5, 3) gives 1, between 0 and 4; one at (2, 1) gives 4 and is left out.
  static bool isBeside(UV const& corner, UV const& start, UV const& end) {
    UV const along = end - start;
    double const place = vecDot2d(corner - start, along);
    return place > 0 && place < vecDot2d(along, along);
  }

  // The middle of the chord must be on the corner's side of the surface, and the cut must bulge
  // towards the corner. For a chord from (0, 0) to (2, 0), a corner at (1, 0.1) and the cut at (1,
  // 0.3), the cross products are 0.2 and 0.6: the same sign, so the corner is cut off.
  bool isCutOff(Corner const& corner, EdgePnt const& start, EdgePnt const& end) const {
    UV const from(start[0]), along = UV(end[0]) - from;
    EdgePnt middle;
    XYZ pntOnChord;
    m_face.evaluate(from + along * 0.5, pntOnChord);
    return getSide(pntOnChord) == corner.side && findMiddle(start, end, &middle) &&
           vecCross2d(along, corner.uv - from) * vecCross2d(along, UV(middle[0]) - from) > 0;
  }

  Face const& m_face;
  Surface const& m_surface;
  Arr<Corner> m_corners;
};

}

void refineCutsAtCorners(Face const& face, Surface const& surface, TessEpsCntrl const& tols, Arr<FaceSurfXSeg>* cuts) {
  if (std::all_of(cuts->begin(), cuts->end(), [](FaceSurfXSeg const& cut) { return cut.m_edgePnts.size() < 3; }))
    return;
  CornersBesideSurface const corners(face, surface, tols);
  if (corners.empty()) return;
  for (FaceSurfXSeg& cut : *cuts) {
    constexpr int MAX_ROUNDS = 4;  // each makes the chords four times as accurate
    for (int round = 0; round < MAX_ROUNDS && corners.areCutOff(cut.m_edgePnts); ++round) {
      Arr<EdgePnt> finer;
      finer.append(cut.m_edgePnts.front());
      for (int i = 1; i < cut.m_edgePnts.size(); ++i) {
        EdgePnt middle;
        if (!corners.findMiddle(cut.m_edgePnts[i - 1], cut.m_edgePnts[i], &middle)) return;
        finer.append(middle);
        finer.append(cut.m_edgePnts[i]);
      }
      // Replaced after a whole round, so a middle that can't be found leaves the cut as the round
      // before made it.
      cut.m_edgePnts = std::move(finer);
    }
  }
}
