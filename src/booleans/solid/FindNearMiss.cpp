// Where a corner or an edge of one operand passes a corner, an edge or a face of the other by a trace. Of two edges, one may then
// cross a face beside the other edge, but not the next face, and the edges of the result form no loops. The second operand can
// move so that they meet.
#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "basalt/Vectors.h"
#include "booleans/solid/AreCurvesApart.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/FindOutline.h"
#include "booleans/solid/FlushFaces.h"
#include "curves/distance/ClosestPoints.h"
#include "intersection/edgeCrossings/EdgeHeights.h"
#include "pictor/curves/GCurve.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

namespace {

template <class Part>
struct Boxed {
  Part part;
  Outline box;
};
template <class Part>
using Parts = std::vector<Boxed<Part>>;

// The places in both lists of those whose boxes come within the distance, in the order of the lists.
template <class First, class Second>
std::vector<std::pair<int, int>> findNearPairs(Parts<First> const& firsts, Parts<Second> const& seconds,
                                               double maxDist) {
  struct Stretch {  // of a line that is askew to the axes: few of the holes in a plate are level with each other
    double start, end;
    Outline const* box;
    int list, place;
  };
  std::vector<Stretch> stretches;
  auto const add = [&](auto const& parts, int list) {
    for (int i = 0; i < static_cast<int>(parts.size()); ++i) {
      XYZ const min = parts[i].box.getMinimumPoint(), max = parts[i].box.getMaximumPoint();
      stretches.push_back({min.x + min.y + min.z, max.x + max.y + max.z + 3 * maxDist, &parts[i].box, list, i});
    }
  };
  add(firsts, 0);
  add(seconds, 1);
  std::sort(stretches.begin(), stretches.end(), [](Stretch const& a, Stretch const& b) { return a.start < b.start; });

  std::vector<std::pair<int, int>> pairs;
  std::vector<Stretch> begun[2];
  for (Stretch const& stretch : stretches) {
    std::vector<Stretch>& others = begun[1 - stretch.list];
    std::erase_if(others, [&](Stretch const& other) { return other.end < stretch.start; });
    for (Stretch const& other : others)
      if (stretch.box->intersects(*other.box, maxDist))
        pairs.push_back(stretch.list == 0 ? std::pair(stretch.place, other.place)
                                          : std::pair(other.place, stretch.place));
    begun[stretch.list].push_back(stretch);
  }
  std::sort(pairs.begin(), pairs.end());
  return pairs;
}

class NearMissSearch {
 public:
  NearMissSearch(BooleanController const& controller, double maxGap) : m_maxGap(maxGap) {
    for (int operand : {0, 1}) collectParts(controller, operand);
  }

  // The way of the second operand.
  bool run(XYZ* way) {
    m_way = way;
    return search(1, m_corners, m_corners) || searchBoth(m_corners, m_edges) || search(1, m_edges, m_edges) ||
           searchBoth(m_corners, m_faces) || searchBoth(m_edges, m_faces);
  }

 private:
  void collectParts(BooleanController const& controller, int operand) {
    Outline const& reach = controller.m_outlines[1 - operand];
    Arr<Edge*> edges;
    controller.collectGeomEdges(operand, edges, /*skipFarLoops=*/true);
    for (Edge const* edge : edges) {
      Outline const* const box = findOutline(controller.m_edgeOutlines, edge);
      if (!box || !box->intersects(reach, m_maxGap)) continue;
      m_edges[operand].push_back({edge, *box});
      for (int end : {0, 1}) {
        Boxed<XYZ> corner;
        if (edge->evalxyz(end, corner.part, nullptr, nullptr)) continue;
        corner.box.addPoint(corner.part);
        if (corner.box.intersects(reach, m_maxGap)) m_corners[operand].push_back(corner);
      }
    }
    for (Face const* face : operand == 0 ? controller.m_geom0Faces : controller.m_geom1Faces) {
      Outline const* const box = findOutline(controller.m_faceOutlines, face);
      if (box && box->intersects(reach, m_maxGap)) m_faces[operand].push_back({face, *box});
    }
  }

  template <class Part, class Other>
  bool searchBoth(Parts<Part> const (&parts)[2], Parts<Other> const (&others)[2]) {
    return search(1, parts, others) || search(0, parts, others);
  }

  // From parts of the operand to others of the other one.
  template <class Part, class Other>
  bool search(int operand, Parts<Part> const (&parts)[2], Parts<Other> const (&others)[2]) {
    for (auto const& [i, j] : findNearPairs(parts[operand], others[1 - operand], m_maxGap)) {
      XYZ const way = findWay(parts[operand][i].part, others[1 - operand][j].part);
      if (!isTrace(way.length())) continue;
      *m_way = operand == 1 ? way : -way;
      return true;
    }
    return false;
  }

  bool isTrace(double gap) const {
    constexpr double ROUNDING = 1e-12;  // of exact contacts
    return gap > ROUNDING && gap <= m_maxGap;
  }

  // Each leads from the first to the second, and is zero where they are no such pair.

  XYZ findWay(XYZ const& corner, XYZ const& other) const { return other - corner; }

  XYZ findWay(XYZ const& corner, Edge const* edge) const {
    double param, dist;
    EdgePnt pnt;
    if (edge->projectPnt(corner, &param, &pnt, &dist)) return XYZ();
    XYZ foot;
    edge->getFace(0)->evaluate(pnt[0], foot);
    return foot - corner;
  }

  XYZ findWay(Edge const* edge, Edge const* other) const {
    Owner<GCurve> const curve = makeCurve(*edge), otherCurve = makeCurve(*other);
    Arr<double[3]> pnts, otherPnts;
    if (!curve || !otherCurve || areCurvesApart(*curve, *otherCurve, m_maxGap) ||
        closestPointsOnCurves(curve.get(), otherCurve.get(), /*withinBounds1=*/true, /*withinBounds2=*/true,
                              /*normalized1=*/false, /*normalized2=*/false, nullptr, nullptr, &pnts, &otherPnts))
      return XYZ();
    for (int i = 0; i < pnts.size(); ++i) {  // they may meet in one place and pass each other in another
      XYZ const way = XYZ(otherPnts[i]) - XYZ(pnts[i]);
      if (isTrace(way.length())) return way;
    }
    return XYZ();
  }

  static Owner<GCurve> makeCurve(Edge const& edge) {
    return edge.convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/false, /*tightFitTol=*/true,
                             /*orientAlongEdge=*/true, /*noLineOrArcFit=*/false);
  }

  XYZ findWay(XYZ const& corner, Face const* face) const {
    return face->isPlanar() ? XYZ() : findWayToFace(corner, /*tangent=*/XYZ(), *face);
  }

  // Where the edge runs along the face: at a stored point, or where it turns back between two of them.
  XYZ findWay(Edge const* edge, Face const* face) const {
    if (face->isPlanar() && edge->numPnts() == 2) return XYZ();
    EdgeHeights const heights(*edge, *face->getSurface());
    EdgeHeights::Stop last, turn;
    for (int i = 0; i < edge->numPnts(); ++i) {
      EdgeHeights::Stop const stop = heights.getStoredStop(i);
      XYZ way = findWayFromStop(*edge, stop, *face);
      if (!isTrace(way.length()) && i > 0 && heights.findTurn(last, stop, &turn))
        way = findWayFromStop(*edge, turn, *face);
      if (isTrace(way.length())) return way;
      last = stop;
    }
    return XYZ();
  }

  XYZ findWayFromStop(Edge const& edge, EdgeHeights::Stop const& stop, Face const& face) const {
    XYZ tangent;
    if (!isTrace(std::abs(stop.height)) || edge.evalxyz(stop.param, nullptr, tangent, nullptr)) return XYZ();
    return findWayToFace(stop.xyz, tangent, face);
  }

  // Any way is square to a zero tangent.
  XYZ findWayToFace(XYZ const& pnt, XYZ const& tangent, Face const& face) const {
    UV uv;
    XYZ foot, normal;
    if (face.projectPntToSurf(pnt, uv)) return XYZ();
    face.evaluate(uv, foot, nullptr, nullptr, normal);
    return vecsAreOrthogonal(tangent, normal) && isPntNearFace(pnt, face, m_maxGap) ? foot - pnt : XYZ();
  }

  double const m_maxGap;
  Parts<XYZ> m_corners[2];  // by operand, as the others
  Parts<Edge const*> m_edges[2];
  Parts<Face const*> m_faces[2];
  XYZ* m_way = nullptr;
};

}

bool BooleanController::findNearMiss(XYZ* way) const { return NearMissSearch(*this, getMaxTrace()).run(way); }
