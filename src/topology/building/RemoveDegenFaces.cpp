// Planar faces that lie on each other.
#include "basalt/Vectors.h"
#include "history/HistTableIters.h"
#include "topology/faces/ListLoops.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"

namespace {

// A tenth of a degree.
constexpr double MIN_COSINE = 0.9999984769129011;

// The plane of a face, from the point and normal at UV (0, 0). That point may lie outside the
// face's loops, which does not matter on a plane.
struct FacePlane {
  explicit FacePlane(Face* face) : face(face) { face->evaluate(UV(0, 0), pnt, nullptr, nullptr, normal); }

  // One point settles it only for planes that are nearly parallel, so the callers compare the
  // normals first.
  bool contains(XYZ const& other, double tol) const { return planePntDist(other, pnt, normal) <= tol; }

  Face* face;  // null once the face was emptied
  XYZ pnt, normal;
};

// True also for a face without loops.
bool areAllCCW(Arr<EdgeLoop*> const& loops) {
  return std::all_of(loops.begin(), loops.end(), [](EdgeLoop const* loop) { return loop->isCCW(); });
}

// Compares addresses and never reads through the given loop, which may have been deleted by now.
bool holdsLoop(Face const* face, EdgeLoop const* loop) {
  EdgeLoop const* held = face->getFirstLoop();
  while (held && held != loop) held = held->nextLoop();
  return held != nullptr;
}

// The loops may be gone by now: only those that the other face holds are followed.
Err bringBackLoops(Arr<EdgeLoop*> const& loops, Face* face, Face const* other) {
  for (int i = loops.size() - 1; i >= 0; --i) {
    // Skips a loop that is already home, and one that was cancelled or merged away and is on
    // neither face.
    if (holdsLoop(face, loops[i]) || !holdsLoop(other, loops[i])) continue;
    if (loops[i]->remapTo(face, /*keepPoints=*/false)) return ERR_FAILURE;
    face->updateEnvelope(/*updateLoops=*/false);
  }
  return ERR_SUCCESS;
}

}

// Each face takes over the loops of the other that lie on it. Where their edges coincide, they cancel out.
Err Geometry::removeOneDegen(Face** face1, Face** face2, EdgeIntersectionCheckOptions const& options,
                             bool keepLoopsOnOwnFace) {
  // Listed before anything moves, because bringBackLoops needs to know on which face each loop
  // started.
  Arr<EdgeLoop*> const loops1 = listLoops(*face1), loops2 = listLoops(*face2);
  // With this flag, a single clockwise loop in either face, such as a hole, means that nothing is
  // done, and that counts as success.
  if (keepLoopsOnOwnFace && !(areAllCCW(loops1) && areAllCCW(loops2))) return ERR_SUCCESS;

  // findAndRemoveDegenEdges compares loops within one face, so coincident edges can cancel only
  // once they are gathered on the same face. That is tried on face2 first, then on face1 with what
  // is left.
  if ((*face1)->moveLoopsOnDegenFace(*face2, m_tessEpsCntrl)) return ERR_FAILURE;
  if (findAndRemoveDegenEdges(*face2, options)) return ERR_FAILURE;
  (void)(*face2)->moveLoopsOnDegenFace(*face1, m_tessEpsCntrl);
  if (findAndRemoveDegenEdges(*face1, options)) return ERR_FAILURE;
  if (keepLoopsOnOwnFace) {
    if (bringBackLoops(loops1, *face1, *face2) || bringBackLoops(loops2, *face2, *face1)) return ERR_FAILURE;
  }

  // An emptied face also becomes null for the caller. The callers below pass the face field of a
  // FacePlane, so their loops skip that plane from then on.
  for (Face** face : {face2, face1}) {
    if ((*face)->getFirstLoop()) {
      (*face)->freeViewSpecificData();
    } else {
      (*face)->setInactive(true);
      *face = nullptr;
    }
  }
  return ERR_SUCCESS;
}

Err Geometry::removeDegenBetweenEdgesOnShell() {
  std::vector<FacePlane> planes;
  for (ActiveFaceIter it(this); !it.isDone(); it.increment()) planes.emplace_back(it.data());

  double const tol = TessEpsCntrl().getVertexEps();
  EdgeIntersectionCheckOptions options;
  options.checkSelfIntersection = options.ignoreDegenerateEdges = true;
  Arr<Edge*> common;
  // Visits a pair at most once, from the back: three planes give (2, 1), (2, 0) and (1, 0). The
  // inner loop ends early once plane.face is null.
  for (size_t i = planes.size(); i-- > 1;) {
    FacePlane& plane = planes[i];
    for (size_t j = i; plane.face && j-- > 0;) {
      FacePlane& other = planes[j];
      // Both faces must look the same way here, and a pair that shares an edge is left alone
      // below.
      if (!other.face || vecDot(plane.normal, other.normal) < MIN_COSINE || !plane.contains(other.pnt, tol)) continue;
      plane.face->findCommonEdges(other.face, &common);
      if (!common.empty()) continue;
      if (removeOneDegen(&plane.face, &other.face, options, /*keepLoopsOnOwnFace=*/true)) return ERR_FAILURE;
    }
  }
  return ERR_SUCCESS;
}

Err Geometry::removeDegenFacesMadeByCurGenerator(EdgeIntersectionCheckOptions const& options,
                                                 Arr<int> const* faceTags) {
  crs::Set<int> newTags;
  // A given list takes precedence over the generator's table even when it is empty, and then
  // nothing is done.
  if (faceTags) {
    newTags.insert(faceTags->begin(), faceTags->end());
  } else if (m_pCurGeomGenerator) {
    for (FaceTableIter it(*m_pCurGeomGenerator); !it.isDone(); ++it) newTags.insert(it.getId());
  }
  if (newTags.empty()) return ERR_SUCCESS;

  std::vector<FacePlane> newPlanes, oldPlanes;
  for (ActiveFaceIter it(this); !it.isDone(); it.increment()) {
    if (it.data()->surfaceType() != SURF_TYPE_PLANE) continue;
    (newTags.count(it.data()->getTag()) ? newPlanes : oldPlanes).emplace_back(it.data());
  }
  // The same face on both sides. One such edge anywhere in the body after a removal makes the
  // whole call fail.
  auto const isBetweenOneFace = [](Edge const* edge) { return edge->isActive() && edge->m_face[0] == edge->m_face[1]; };
  for (FacePlane& plane : newPlanes) {
    for (FacePlane& other : oldPlanes) {
      if (!plane.face) break;
      // A new face lying flat against an old one looks the other way: normals (0, 0, 1) and (0, 0,
      // -1) give -1, which is below the limit of about -0.9999985.
      bool const isOpposite = vecDot(plane.normal, other.normal) <= -MIN_COSINE;
      if (!other.face || !isOpposite || !plane.contains(other.pnt, getVertexTol())) continue;
      if (removeOneDegen(&plane.face, &other.face, options, /*keepLoopsOnOwnFace=*/false)) return ERR_FAILURE;
      for (int i = 0; i < m_pEdges.size(); ++i) {
        if (m_pEdges[i] && isBetweenOneFace(m_pEdges[i])) return ERR_FAILURE;
      }
    }
  }
  return ERR_SUCCESS;
}
