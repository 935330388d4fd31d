#include "intersection/faceSplitting/RefineCuts.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/faceSplitting/LeapsRoundPole.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "intersection/projection/UVContinuation.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

class CutRefiner {
 public:
  CutRefiner(Face const& face, Surface const& surface, double tessTol)
      : m_face(face), m_surface(surface), m_tessTol(tessTol) {
    // Those farther away than a chord may lie from its curve don't matter.
    for (ConstEdgeLoopIter it(&face); !it.isDone(); it.increment()) {
      UV const uv(getPntAlongLoop(it.data(), it.data()->getSide(&face), 0));
      XYZ pnt;
      face.evaluate(uv, pnt);
      PntWithinState const side = getSide(pnt);
      if (side != PNT_ON_BOUNDARY && isWithinTessTol(pnt)) m_corners.append({uv, side});
    }
  }

  void refine(Arr<EdgePnt>* pnts) const {
    // Each halves the chords: at corners all of them, else those that stray. Beside a pole these have to become very short.
    constexpr int MAX_ROUNDS = 12, MAX_ROUNDS_AT_CORNERS = 4;
    // Nearly straight cuts can have no points between their ends, and still bend sharply in the parameters of the face.
    bool const mayStray = pnts->size() == 2 || leapsRoundPole(*pnts, 0, *m_face.getSurface());
    if (!mayStray && m_corners.empty()) return;
    for (int round = 0; round < MAX_ROUNDS; ++round) {
      bool const cutsOff = round < MAX_ROUNDS_AT_CORNERS && cutsOffCorners(*pnts);
      Arr<EdgePnt> finer;
      finer.append(pnts->front());
      for (int i = 1; i < pnts->size(); ++i) {
        EdgePnt const &start = (*pnts)[i - 1], &end = (*pnts)[i];
        EdgePnt middle;
        if ((cutsOff || (mayStray && strays(start, end))) && findMiddle(start, end, &middle)) finer.append(middle);
        finer.append(end);
      }
      if (finer.size() == pnts->size()) return;
      *pnts = std::move(finer);
    }
  }

 private:
  struct Corner {
    UV uv;
    PntWithinState side;
  };

  PntWithinState getSide(XYZ const& pnt) const {
    PntWithinState side = PNT_ON_BOUNDARY;
    return m_surface.getPointPositionWithRespectToSurface(pnt, &side) ? PNT_ON_BOUNDARY : side;
  }

  bool isWithinTessTol(XYZ const& pnt) const {
    double foot[2], dist = 0;
    return !m_surface.projectPntToSurf(pnt, foot, &dist) && dist <= m_tessTol;
  }

  XYZ getMiddleOfChord(EdgePnt const& start, EdgePnt const& end) const {
    XYZ pnt;
    m_face.evaluate((UV(start[0]) + UV(end[0])) * 0.5, pnt);
    return pnt;
  }

  bool strays(EdgePnt const& start, EdgePnt const& end) const { return !isWithinTessTol(getMiddleOfChord(start, end)); }

  bool cutsOffCorners(Arr<EdgePnt> const& pnts) const {
    for (int i = 1; i < pnts.size(); ++i)
      if (cutsOffCorner(pnts[i - 1], pnts[i])) return true;
    return false;
  }

  bool cutsOffCorner(EdgePnt const& start, EdgePnt const& end) const {
    return std::any_of(m_corners.begin(), m_corners.end(), [&](Corner const& corner) {
      UV const from(start[0]), along = UV(end[0]) - from;
      double const place = vecDot2d(corner.uv - from, along);
      EdgePnt middle;
      return place > 0 && place < vecDot2d(along, along) && getSide(getMiddleOfChord(start, end)) == corner.side &&
             findMiddle(start, end, &middle) &&
             vecCross2d(along, corner.uv - from) * vecCross2d(along, UV(middle[0]) - from) > 0;
    });
  }

  // From the place in space, as the middle of the parameters may lie far from a cut round a pole. On the axis of the pole the
  // place has no foot of its own: there the parameters lead to the cut.
  bool findMiddle(EdgePnt const& start, EdgePnt const& end, EdgePnt* middle) const {
    XYZ startPnt, endPnt;
    m_face.evaluate(start[0], startPnt);
    m_face.evaluate(end[0], endPnt);
    Surface const* const surfaces[] = {m_face.getSurface(), &m_surface};
    EdgePnt const between = EdgePnt::linCom(start, 0.5, end, 0.5);
    EdgePnt foot;
    double dist = 0;
    bool hasFoot = true;
    for (int i : {0, 1})
      hasFoot =
          hasFoot && !projectPntBeside(between[i], *surfaces[i], (startPnt + endPnt) * 0.5, DOUBLE_EPS, foot[i], &dist);
    return (hasFoot && findPntOfCut(foot, middle)) || findPntOfCut(between, middle);
  }

  bool findPntOfCut(EdgePnt const& guess, EdgePnt* pnt) const {
    return !refineSurfIntPoint(m_face.getSurface(), &m_surface, guess[0], guess[1], (*pnt)[0], (*pnt)[1]);
  }

  Face const& m_face;
  Surface const& m_surface;
  double m_tessTol;
  Arr<Corner> m_corners;
};

}

void refineCuts(Face const& face, Surface const& surface, TessEpsCntrl const& tols, Arr<FaceSurfXSeg>* cuts) {
  auto const isStraight = [](FaceSurfXSeg const& cut) { return cut.m_edgePnts.size() < 3; };
  if (face.surfaceType() == SURF_TYPE_PLANE && std::all_of(cuts->begin(), cuts->end(), isStraight)) return;
  CutRefiner const refiner(face, surface, tols.getTessTol());
  for (FaceSurfXSeg& cut : *cuts) refiner.refine(&cut.m_edgePnts);
}
