#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/EdgeEnd.h"
#include "booleans/solid/FaceIntersectionDirections.h"
#include "booleans/solid/VertexInfo.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "findFaceIntDirs";

// Along the boundary edges of the first face that lie in the second.
static Err findDirsOnOneSurface(VertexInfo const& vertex, Face const* const (&faces)[2], EdgePnt const& pnt,
                                TessEpsCntrl const& tols, Arr<EdgePntVec>* dirs, Arr<EdgeEnd>* edgeEnds) {
  for (PntOnEdge const& entry : vertex.m_pntsOnEdges[0]) {
    if (entry.m_pEdge->getSide(faces[0]) < 0) continue;
    bool lies;
    if (edgeLiesInFace(entry.m_pEdge, faces[1], &tols, &lies)) return ERR_FAILURE;
    if (!lies) continue;
    XYZ dir;
    if (entry.m_pEdge->evalxyz(entry.m_edgeParam, nullptr, dir, nullptr) || dir.unit()) return ERR_FAILURE;
    bool const isEdgeEnd = entry.m_edgeParam > 0.5;
    if (isEdgeEnd) dir = -dir;
    UV uvDirs[2];
    for (int s = 0; s < 2; ++s) {
      // An apex or a pole has none for most rulings. The edge leads on all the same.
      Surface const& surface = *faces[s]->getSurface();
      if (surface.projectVec(pnt[s], dir, uvDirs[s]) && !surface.isSingularPoint(pnt[s])) return ERR_FAILURE;
    }
    dirs->extend().set(pnt, uvDirs[0], uvDirs[1]);
    edgeEnds->append({entry.m_pEdge, isEdgeEnd ? 1 : 0});
  }
  return ERR_SUCCESS;
}

Err findFaceIntDirs(VertexInfo const& vertex, VertexOnFace const (&places)[2], bool onOneSurface, bool append,
                    TessEpsCntrl const& tols, Arr<EdgePntVec>* dirs, Arr<EdgeEnd>* edgeEnds) {
  if (!append) {
    if (dirs) dirs->clear();
    if (edgeEnds) edgeEnds->clear();
  }
  if (!dirs || (onOneSurface && !edgeEnds)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findFaceIntDirs.");

  Face const* faces[2];
  EdgePnt pnt;
  FaceOrSurfPnt sides[2];
  for (int s = 0; s < 2; ++s) {
    VertexOnFace const& place = places[s];
    if (place.m_isInside) {
      faces[s] = vertex.m_interiorFaces[s].m_pFace;
      pnt.set(s, vertex.m_interiorFaces[s].m_uv);
      sides[s].m_uv = pnt[s];
    } else {
      Arr<PntOnEdge> const& entries = vertex.m_pntsOnEdges[s];
      if (place.m_idx < 0 || place.m_idx >= entries.size() || (place.m_side != 0 && place.m_side != 1))
        return A_FAIL(ERR_FAILURE, 5, "Invalid input for findFaceIntDirs");
      PntOnEdge const& entry = entries[place.m_idx];
      faces[s] = entry.m_pEdge->getFace(place.m_side);
      pnt.set(s, entry.m_edgePnt[place.m_side]);
      sides[s].m_pntOnBndEdge = &entry;
    }
    if (!faces[s]) return A_FAIL(ERR_FAILURE, 5, "Invalid input for findFaceIntDirs");
    sides[s].m_pFace = faces[s];
  }

  if (!onOneSurface) {
    return findFaceOrSurfIntDirs(sides, /*append=*/true, tols, dirs, /*spaceDirs=*/nullptr, /*entries=*/nullptr,
                                 /*allowDegenerate=*/true)
               ? ERR_FAILURE
               : ERR_SUCCESS;
  }
  if (!places[0].m_isInside) return findDirsOnOneSurface(vertex, faces, pnt, tols, dirs, edgeEnds);
  if (!places[1].m_isInside) return ERR_NOT_APPLICABLE;
  return A_FAIL(ERR_FAILURE, 5, "Not yet handled: interior face intersection.");
}
