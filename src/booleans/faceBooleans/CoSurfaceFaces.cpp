// The second operand's way into the first, and the faces of both that lie on one surface.
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanController.h"
#include "booleans/faceBooleans/FaceBooleanTraces.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "surfaces/SurfaceTypeName.h"
#include "topology/SortByTag.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceBooleanOps";

namespace {

// Of the first face and edge of geometry 0. The second operand's faces take them, so that what is left of them looks the same.
struct OperandStyles {
  bool m_isSet = false;
  ElementId m_renderStyleId, m_faceStyleId, m_edgeStyleId;

  void set(Face const& face, Edge const& edge) {
    if (std::exchange(m_isSet, true)) return;
    m_renderStyleId = face.getRenderStyleId();
    m_faceStyleId = face.getGStyleId();
    m_edgeStyleId = edge.getGStyleId();
  }
  void applyTo(Face* face) const {
    if (!m_isSet) return;
    face->setRenderStyleId(m_renderStyleId);
    face->setGStyleId(m_faceStyleId);
    for (EdgeLoopIter it(face); !it.isDone(); it.increment()) it.data()->setGStyleId(m_edgeStyleId);
  }
};

}

// New tags must not depend on where the nodes lie in memory.
template <class Source, class Copy>
static std::vector<Source> getSourcesByTag(crs::Map<Source, Copy> const& copies) {
  std::vector<Source> sources;
  for (auto const& [source, copy] : copies) sources.push_back(source);
  sortByTag(sources.begin(), sources.end());
  return sources;
}

Err FaceBooleanController::copyGeom1AndComputeFaceBoundingBoxes() {
  traceFaceBoolean(">>Initial faces and edges:\n");
  OperandStyles styles;
  m_tagsInUse.collect(m_pGeom0);
  for (ActiveFaceIter it(m_pGeom0); !it.isDone(); it.increment()) {
    Face* const face = it.data();
    m_faces[0].insert(face);
    if (isTracingFaceBoolean()) dbgListFace("<", face);
    for (EdgeLoopIter edge(face); !edge.isDone(); edge.increment()) {
      styles.set(*face, *edge.data());
      m_faceEdges[face].insert(edge.data());
      if (m_pEdgeOriginMap) (*m_pEdgeOriginMap)[edge.data()] = edge.data();
    }
  }
  if (Err const err = m_pGeom0->computeBBoxes(/*total=*/nullptr, /*faceBoxes=*/nullptr, &m_edgeOutlines[0]))
    return A_FAIL(err, 5, "computeBBoxes() failed.");

  // Faces that are far apart still belong to one union.
  bool const onlyNearby = m_nFaceBooleanType != FbtUnion;
  crs::Map<Face const*, Face*> copies;
  Err const err = m_pGeom0->copyNearbyGeom(m_pGeom1, onlyNearby, /*skipFarInnerLoops=*/onlyNearby, m_nCopyHistAux,
                                           &m_faceOutlines, &m_edgeOutlines[1],
                                           /*loopOutlines=*/nullptr, &m_outlines[0], &m_outlines[1],
                                           /*copiedOutline=*/nullptr, &copies, &m_pGeom1EdgesMap, CopiedFace);
  for (Face const* source : getSourcesByTag(copies))
    m_tagsInUse.add(copies.at(source), FaceHist(CopiedFace, source->getTag(), m_nCopyHistAux));
  for (GEdgeBase const* source : getSourcesByTag(m_pGeom1EdgesMap)) {
    if (!source->isLoop())
      m_tagsInUse.add(static_cast<Edge*>(m_pGeom1EdgesMap.at(source)),
                      EdgeHist(CopiedEdge, source->getTag(), m_nCopyHistAux, -1));
  }
  for (auto const& [source, copy] : copies) m_faces[1].insert(copy);
  if (err) {
    m_facesToRemove = m_faces[1];
    return A_FAIL(err, 5, "copyNearbyGeom() failed.");
  }
  if (m_pGeom1FaceMap) {
    m_pGeom1FaceMap->clear();
    m_pGeom1FaceMap->insert(copies.begin(), copies.end());
  }

  crs::Map<GEdgeBase const*, GEdgeBase const*> sources;
  for (auto const& [source, copy] : m_pGeom1EdgesMap) sources[copy] = source;
  for (Face* face : m_faces[1]) {
    styles.applyTo(face);
    for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
      m_spEdgeMaybeUnused.insert(it.data());
      m_geom1CopiedEdges.insert(it.data());
      if (m_pEdgeOriginMap) (*m_pEdgeOriginMap)[it.data()] = sources.at(it.data());
    }
  }
  return ERR_SUCCESS;
}

namespace {

// A point of a face, and how that face and another one on its surface look there.
struct FacesAtPnt {
  XYZ m_pnt;
  double m_dists[2] = {UNSET_DOUBLE, UNSET_DOUBLE};
  Err m_errs[2] = {ERR_SUCCESS, ERR_SUCCESS};
  XYZ m_normals[2];

  FacesAtPnt(XYZ const& pnt, Face const* face0, Face const* face1) : m_pnt(pnt) {
    Face const* const faces[] = {face0, face1};
    for (int i : {0, 1}) {
      UV uv;
      m_errs[i] = faces[i]->projectPntToSurf(m_pnt, uv, &m_dists[i]);
      faces[i]->evaluate(uv, nullptr, nullptr, nullptr, m_normals[i]);
    }
  }
  bool areOpposing(double tol) const { return (m_normals[0] + m_normals[1]).length() < tol; }

  void trace(double tol) const {
    if (m_dists[0] >= tol || m_dists[1] >= tol || m_errs[0] || m_errs[1])
      traceFaceBoolean("dist [%g,%g] proj [%d,%d].\n", m_dists[0], m_dists[1], m_errs[0], m_errs[1]);
    XYZ const &a = m_normals[0], &b = m_normals[1];
    traceFaceBoolean("normals at [%g,%g,%g] <[%g,%g,%g] >[%g,%g,%g]\n", m_pnt.x, m_pnt.y, m_pnt.z, a.x, a.y, a.z, b.x,
                     b.y, b.z);
  }
};

}

// Where an edge of the face starts.
static bool getSamplePnt(Face const* face, XYZ* pnt) {
  ConstEdgeLoopIter const it(face);
  return !it.isDone() && !it.data()->evalxyz(0, face, *pnt, nullptr, nullptr);
}

static bool areOnOneSurface(Face const* face0, Face const* face1, TrfUV* trf) {
  char const* const names[] = {getSurfTypeStr(face0->surfaceType()), getSurfTypeStr(face1->surfaceType())};
  if (face0->surfaceType() != face1->surfaceType()) {
    traceFaceBoolean("%sFt%d (%s) and %sFt%d (%s) do not have same surface type.\n", operandMark(0), face0->getTag(),
                     names[0], operandMark(1), face1->getTag(), names[1]);
    return false;
  }
  bool hasTrf = false;
  bool const areCoincident =
      surfacesAreCoincident(face0->getSurface(), face1->getSurface(), /*pTrf=*/nullptr, &hasTrf, trf);
  if (areCoincident && hasTrf) return true;
  if (areCoincident) A_WARN(5, "coincident surface w/o transform.");
  traceFaceBoolean("%sFt%d (%s) and %sFt%d (%s) have same surface type but are not coincident.\n", operandMark(0),
                   face0->getTag(), names[0], operandMark(1), face1->getTag(), names[1]);
  return false;
}

// A body may have faces in one plane that look to opposite sides. A face that lies on both kinds is needed twice.
Face* FaceBooleanController::getFaceTurned(Face* face1, bool flip) {
  if (m_bFlipGeomFacesFlags.at(face1) == flip) return face1;
  auto const known = m_turnedCopies.find(face1);
  if (known != m_turnedCopies.end()) return known->second;
  crs::Map<GEdgeBase const*, GEdgeBase*> edges;
  Face* const copy = face1->standAloneCopy(m_pGeom0, /*hist=*/nullptr, &edges, /*edgesWithoutHistory=*/false,
                                           /*markEdgesByNeighbor=*/false, /*hideEdges=*/false, /*clearHatch=*/false,
                                           /*edgeKeyValue=*/m_nCopyHistAux, /*edgeKeyLastValue=*/-1,
                                           /*faceKeyLastValue=*/m_nCopyHistAux);
  if (!copy) return A_FAIL(nullptr, 5, "Cannot copy face.");
  m_pGeom0->acquireFace(copy);
  m_tagsInUse.add(copy, FaceHist(StandAloneCopiedFace, face1->getTag(), m_nCopyHistAux));
  m_turnedCopies[face1] = copy;
  m_faces[1].insert(copy);
  m_bFlipGeomFacesFlags[copy] = flip;
  for (EdgeLoopIter it(face1); !it.isDone(); it.increment()) {
    auto* const edge = static_cast<Edge*>(edges.at(it.data()));
    m_tagsInUse.add(edge, EdgeHist(StandAloneCopiedEdge, it.data()->getTag(), m_nCopyHistAux, -1));
    m_doubledEdges.try_emplace(it.data(), it.data());
    followSourceEdge(edge, it.data(), /*operand=*/1);
  }
  joinTurnedNeighbors(face1, copy, edges);
  return copy;
}

// Turned copies of neighbours share one edge, as the neighbours do.
void FaceBooleanController::joinTurnedNeighbors(Face* face1, Face* copy,
                                                crs::Map<GEdgeBase const*, GEdgeBase*> const& edges) {
  for (ConstEdgeLoopIter it(face1); !it.isDone(); it.increment()) {
    auto const neighbor = m_turnedCopies.find(it.data()->getOtherFace(face1));
    if (neighbor == m_turnedCopies.end() || neighbor->second == copy) continue;
    Edge const* const source = m_doubledEdges.at(it.data());
    EdgeLoopIter shared(neighbor->second);
    while (!shared.isDone() && m_doubledEdges.at(shared.data()) != source) shared.increment();
    if (shared.isDone() || shared.data()->getFace(1)) continue;

    auto* const ownEdge = static_cast<Edge*>(edges.at(it.data()));
    shared.data()->setFace(1, copy);
    if (shared.data()->recomputePntsForFace(/*side=*/1, /*reverseParam=*/false, /*curve=*/nullptr)) {
      shared.data()->setFace(1, nullptr);
      continue;
    }
    shared.data()->insertAfter(ownEdge, copy, /*updateEnvelopes=*/false);
    eliminateEdgeFromGeometryFacesAndTable(ownEdge, m_pGeom0->getCurGeomGenerator());
  }
}

struct FaceBooleanController::CoSurfacePair {
  Face *m_face0, *m_face1;
  TrfUV m_trf{};
  bool m_flip = false;  // the second face must be turned round for the first one
};

bool FaceBooleanController::identifyCosurfaceFaces() {
  Arr<CoSurfacePair> pairs;
  for (Face* face0 : m_faces[0]) {
    for (Face* face1 : m_faces[1]) {
      CoSurfacePair pair{face0, face1};
      if (!comparePair(&pair)) continue;
      pairs.append(pair);
      m_bFlipGeomFacesFlags[face1] = pair.m_flip;  // the last partner counts
    }
  }
  bool found = false;
  for (CoSurfacePair const& pair : pairs) found |= recordPair(pair);
  if (!found) m_facesToRemove.insert(m_faces[1].begin(), m_faces[1].end());
  traceFaceBoolean("has %snearby co-surface faces.\n", found ? "" : "no ");
  return found;
}

bool FaceBooleanController::comparePair(CoSurfacePair* pair) const {
  Face *const face0 = pair->m_face0, *const face1 = pair->m_face1;
  XYZ pnt;
  if (!areOnOneSurface(face0, face1, &pair->m_trf) || !getSamplePnt(face0, &pnt)) return false;
  double const tol = m_pTessEpsCntrl->getVertexEps();
  FacesAtPnt const faces(pnt, face0, face1);
  bool const areOpposing = faces.areOpposing(tol);
  if (m_bKeepGeomWhole && m_bOpposingCoSurfaceOnly && !areOpposing) {
    traceFaceBoolean("%sFt%d (%s) and %sFt%d (%s) are on congruent surfaces, but do not oppose.\n", operandMark(0),
                     face0->getTag(), getSurfTypeStr(face0->surfaceType()), operandMark(1), face1->getTag(),
                     getSurfTypeStr(face1->surfaceType()));
    faces.trace(tol);
    return false;
  }
  // What is subtracted must look the other way, so that its boundary runs as that of a hole.
  pair->m_flip = areOpposing != (m_nFaceBooleanType == FbtDifference);
  return true;
}

bool FaceBooleanController::recordPair(CoSurfacePair const& pair) {
  Face *const face0 = pair.m_face0, *const face1 = getFaceTurned(pair.m_face1, pair.m_flip);
  if (!face1) return false;
  m_coSurfaceTrfUVs[{face0, face1}] = pair.m_trf;

  char const* const surfaceName = getSurfTypeStr(face0->surfaceType());
  if (isFaceBooleanTestHarnessOn())
    journalFaceBoolean(
        AString::format("FBTH;?;COSURF: <Ft%d and >Ft%d (%s)\n", face0->getTag(), face1->getTag(), surfaceName));
  traceFaceBoolean("%sFt%d and %sFt%d are correctly oriented on congruent %s.\n", operandMark(0), face0->getTag(),
                   operandMark(1), face1->getTag(), surfaceName);
  m_coSurfaceFaces[0][face0].insert(face1);
  m_coSurfaceFaces[1][face1].insert(face0);
  if (m_pGeom1FaceMap2) (*m_pGeom1FaceMap2)[face1] = face0;
  for (EdgeLoopIter it(face0); !it.isDone(); it.increment()) m_spEdgeMaybeUnused.insert(it.data());
  return true;
}
