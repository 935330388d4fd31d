#include "topology/faceting/FaceFaceting.h"

#include <algorithm>
#include <optional>

#include "Triangulation/NonLinearTrf.h"
#include "Triangulation/delaunay/DelaunayEdgeIter.h"
#include "Triangulation/delaunay/MeshSteps.h"
#include "Triangulation/faces/DomainMap.h"
#include "Triangulation/faces/TriangulateFaceByMeshing.h"
#include "Triangulation/faces/UnfoldFacets.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceComponents.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "surfaces/Surface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/faceting/BuildFacets.h"
#include "topology/faceting/ConstructDomainMap.h"
#include "topology/faceting/ConstructTriangulation.h"
#include "topology/faceting/FacetingAlgorithm.h"
#include "topology/faceting/FacetingChecks.h"
#include "topology/faceting/FacetingInfo.h"
#include "topology/faceting/RemoveTrianglesOutside.h"
#include "topology/faceting/SingularEdgeInfo.h"
#include "topology/faceting/TriangleTesterWithDomainMap.h"

static char const A_SOURCE[] = "Face";

namespace {

constexpr double ADDITIONAL_PNT_TOL = 0.1;
constexpr double LONG_FACE_FACTOR = 50;  // times the ratio of two sides that the smallest angle of a triangle allows

// One component on its way to facets. The triangulation refers to the other members.
struct ComponentMesh {
  Arr<int> pntsPerLoop;
  Arr<double[2]> uvs;       // of the boundary, then the additional points, then those of the triangulation
  Arr<double[2]> boundary;  // stays when the triangulation leaves points out
  TriInputBndInfo ownBndInfo;
  TriInputBndInfo* bndInfo = nullptr;  // null: the caller wants none
  Owner<DomainMap> map;
  Arr<double> poles;  // lines of constant v that are lines in the map and points in space
  Owner<DelaunayEdgeIter> edgeIter;
  Owner<Triangulation> triangulation;
  Arr<int[3]> triangles;
};

// Triangles with a side on a pole have no area.
void removeCollapsedTriangles(ComponentMesh& mesh) {
  auto const isCollapsed = [&](int const* row) {
    return std::any_of(mesh.poles.begin(), mesh.poles.end(), [&](double pole) {
      return std::count_if(row, row + 3, [&](int corner) { return almostEqual(mesh.uvs[corner - 1][1], pole); }) > 1;
    });
  };
  int numKept = 0;
  for (int i = 0; i < mesh.triangles.size(); ++i)
    if (!isCollapsed(mesh.triangles[i])) std::copy_n(mesh.triangles[i], 3, mesh.triangles[numKept++]);
  mesh.triangles.resize(numKept);
}

class FaceFaceter {
 public:
  FaceFaceter(Face const& face, FacetCntrl const& cntrl, Owner<FacetedTopology>& topology, int code, bool* usedSeidel,
              FacetingInfo* info)
      : m_face(face),
        m_cntrl(cntrl),
        m_topology(topology),
        m_code(code),
        m_usedSeidel(usedSeidel),
        m_info(info),
        m_collects(info != nullptr) {}

  bool run() {
    if (m_code == FA_TRAPEZOIDS && m_face.surfaceType() != SURF_TYPE_PLANE) return !meshWholeFace();
    FaceComponents const components(&m_face);
    if (components.numComponents() == 0) return false;
    if (!m_face.getSurface()) return A_FAIL(false, 5, "Null surface.");
    if (m_cntrl.m_bndPntIncr < 1) {
      A_WARN(8, "Invalid value for FacetCntrl.m_bndPntIncr");
      m_cntrl.m_bndPntIncr = 1;
    }
    if (!decideOnShortEdges()) return false;

    for (int i = 0; i < components.numComponents() && !m_isWholeFaceMeshed; ++i)
      if (!facetComponent(components, i)) return false;
    if (m_isWholeFaceMeshed) return true;
    unfold();
    if (m_info && m_collects) checkInfo();
    if (dbgGatherTriangulationStatistics) (void)printStatistics();
    return true;
  }

 private:
  Err printStatistics() const {
    return gatherTriangulationStatistics(m_topology.get(), m_code, &m_face, /*print=*/true, nullptr, nullptr, nullptr,
                                         nullptr);
  }

  Err meshWholeFace() {
    if (Err err = triangulateFaceByMeshing(&m_face, &m_cntrl, &m_topology, /*outlines=*/nullptr)) return err;
    if (dbgGatherTriangulationStatistics && printStatistics()) A_WARN(8, "gatherTriangulationStatistics failed.");
    return ERR_SUCCESS;
  }

  bool decideOnShortEdges() {
    if (m_cntrl.m_useMinNumUVsForShortEdges) return true;
    bool isLongAndThin;
    if (shouldUseMinNumUVsForShortEdges(&m_face, m_cntrl, &isLongAndThin)) return false;
    if (isLongAndThin) {
      m_cntrl.m_useMinNumUVsForShortEdges = true;
      FYI::fyiComment(AString::format("facetFaceWithSpecifiedAlgorithm is triangulating a long, thin face (face %d).",
                                      m_face.getTag()));
    }
    return true;
  }

  bool facetComponent(FaceComponents const& components, int compIdx) {
    ComponentMesh mesh;
    // The first one that gives facets writes into the info of the face, later ones are merged.
    bool const isFirst = m_topology->numPoints() == 0;
    if (m_collects) mesh.bndInfo = isFirst ? &m_info->m_bndInfo : &mesh.ownBndInfo;
    Err const err = components.getUVsForOneFaceComponent(compIdx, m_cntrl.m_bndPntIncr, m_cntrl.m_useLod, m_cntrl.m_lod,
                                                         m_cntrl.m_usePixelScale, m_cntrl.m_useMinNumUVsForShortEdges,
                                                         &mesh.pntsPerLoop, &mesh.uvs, mesh.bndInfo);
    if (err == ERR_NONE_FOUND) return true;  // too small to be seen
    if (err || !prepareTriangulation(components, compIdx, mesh)) return false;

    bool foundDuplicates = false;
    if (!triangulate(mesh, &foundDuplicates)) return false;
    if (m_isWholeFaceMeshed) return true;
    if (mesh.map->reverseMapPoints(mesh.uvs)) return A_FAIL(false, 5, "Error in DomainMap::reverseMapPoints");
    int const numPnts = mesh.triangulation->getNumberOfPoints();
    for (int const(&row)[3] : mesh.triangles)
      if (std::any_of(row, row + 3, [&](int corner) { return corner < 1 || corner > numPnts; })) return false;
    if (foundDuplicates && !mesh.triangles.empty())
      removeTrianglesOutside(m_face, *mesh.triangulation, mesh.uvs, mesh.boundary, mesh.pntsPerLoop, mesh.triangles);
    if (!mesh.poles.empty()) removeCollapsedTriangles(mesh);
    return appendFacets(mesh, isFirst);
  }

  bool prepareTriangulation(FaceComponents const& components, int compIdx, ComponentMesh& mesh) {
    if (mesh.uvs.size() < 3) {
      return A_FAIL(
          false, 5,
          "A loop with less than three vertices passed to triangulation.  please report, but not as a crash.");
    }
    if (mesh.pntsPerLoop.empty())
      return A_FAIL(false, 5, "Output of getUVsForOneFaceComponent is inconsistent (numPntsInLoop is zero).");
    if (m_collects && mesh.bndInfo->m_numPntsInLoop.empty()) {
      mesh.bndInfo->clear();
      stopCollecting();
    }

    if (constructDomainMap(m_cntrl, m_code, m_face.getSurface(), &mesh.map)) return false;
    if (m_collects && mesh.bndInfo->m_hasArtificialEdgeSegs) {
      // Callers join faces by the records, and can't use any of a pole: only a quadratic map does without them.
      if (!m_cntrl.m_convexMap && mesh.map->getDomainMapType() == DOMAIN_MAP_QUADRATIC &&
          removeSingularEdgeInfo(mesh.map.get(), mesh.pntsPerLoop, mesh.uvs, mesh.bndInfo)) {
        return false;
      }
    } else if (replaceUnfitMap(m_face.getSurface(), mesh.pntsPerLoop, mesh.uvs, &mesh.map, &mesh.poles)) {
      return false;
    }
    mesh.boundary = mesh.uvs;
    appendAdditionalPnts(components, compIdx, mesh.uvs);
    if (constructDelaunayEdgeIter(m_cntrl, m_code, mesh.pntsPerLoop, mesh.uvs, &mesh.edgeIter)) return false;
    EdgeLoop const* outerLoop;
    return !components.getLoopsForComponent(compIdx, &outerLoop, /*cwLoops=*/nullptr) &&
           !constructTriangulationObject(&m_face, m_cntrl, m_code, &mesh.map, outerLoop, mesh.pntsPerLoop, mesh.uvs,
                                         mesh.edgeIter, &mesh.triangulation);
  }

  // Each point goes into one component at most, and none on a boundary into any.
  void appendAdditionalPnts(FaceComponents const& components, int compIdx, Arr<double[2]>& uvs) {
    if (!m_cntrl.m_pAdditionalPoints) return;
    Arr<double[2]> const& pnts = *m_cntrl.m_pAdditionalPoints;
    m_isPntUsed.resize(pnts.size());
    for (int i = 0; i < pnts.size(); ++i) {
      PntWithinState state;
      if (m_isPntUsed[i] || components.isPntWithinComponent(compIdx, pnts[i], ADDITIONAL_PNT_TOL, &state,
                                                            /*usePolygons=*/true, /*ignoreCWLoops=*/false)) {
        continue;
      }
      m_isPntUsed[i] = state != PNT_OUTSIDE;
      if (state == PNT_INSIDE) uvs.append(pnts[i]);
    }
  }

  bool triangulate(ComponentMesh& mesh, bool* foundDuplicates) {
    bool const nonLinear = mesh.map->getDomainMapType() != DOMAIN_MAP_IDENTITY ||
                           shouldApplyNonLinearTrf(mesh.triangulation->getVertices());
    std::optional<TriangleTesterWithDomainMap> tester;
    if (FaceFacetingTriangleTester const* const inner = m_cntrl.getTriangleTester()) {
      double corners[2][2] = {};
      if (nonLinear) (void)mesh.triangulation->getEnvForPerturbation().getCorners(corners);
      tester.emplace(inner, mesh.map.get(), nonLinear, corners[0]);
    }
    std::optional<FacetDebugDrawer> drawer;
    Err err;
    if (dbgDrawTriangulation) drawer.emplace(m_face.getSurface(), mesh.map.get(), &err);

    err = mesh.triangulation->makeTriangulation(mesh.triangles, nonLinear, foundDuplicates, drawer ? &*drawer : nullptr,
                                                /*pNeighbors=*/nullptr, tester ? &*tester : nullptr, m_usedSeidel);
    if (err == ERR_TRIANGULATION && m_code == FA_TRAPEZOIDS) {
      err = meshWholeFace();
      m_isWholeFaceMeshed = !err;
    }
    if (!err) return true;
    if (m_code != FA_TRAPEZOIDS && err != ERR_TRIANGULATION) A_WARN(5, "Voralt Triangulation failed.");
    if (m_code == FA_TRAPEZOIDS && err == ERR_FAILURE) A_WARN(5, "Seidel triangulation failed.");
    return false;
  }

  bool appendFacets(ComponentMesh const& mesh, bool isFirst) {
    if (!mesh.triangulation->providesVertexInfo()) m_collects = false;
    if (buildFacets(&mesh.uvs, &mesh.triangles, &m_face, &mesh.triangulation, m_cntrl, m_topology,
                    m_collects ? m_info : nullptr, m_collects && !isFirst ? mesh.bndInfo : nullptr)) {
      if (m_info) m_info->clear();
      return false;
    }
    if (m_collects && !m_info->m_hasVertexInfos) stopCollecting();
    if (dbgCheckFacetTolerance &&
        facetToleranceCheck(&m_face, mesh.uvs, mesh.triangles, m_cntrl, /*print=*/true, /*oneBased=*/true)) {
      A_WARN(5, "facetToleranceCheck failed.");
    }
    return true;
  }

  // Without inner points facets reach around the surface, and other sides make them no better. Silhouettes have to stay sides,
  // and a tester has seen the triangles as they are.
  void unfold() {
    if (m_code != FA_REFINED_DELAUNAY || m_cntrl.m_pSilEdges || m_cntrl.getTriangleTester()) return;
    unfoldFacets(m_topology.get(), /*isClockwise=*/isFaceAgainstParameters(&m_face));
  }

  void checkInfo() {
    if (!m_info->m_hasVertexInfos) {
      A_WARN(8, "Expected pFacetingInfo to have a FacetingVertexInfos.");
    } else if (m_info->m_vertexInfos.size() != m_topology->numPoints()) {
      A_WARN(8, "Array of FacetingVertexInfos has the wrong number of vertices.");
      m_info->clear();
    }
  }

  void stopCollecting() {
    m_collects = false;
    m_info->clear();
  }

  Face const& m_face;
  FacetCntrl m_cntrl;
  Owner<FacetedTopology>& m_topology;
  int const m_code;
  bool* const m_usedSeidel;
  FacetingInfo* const m_info;
  bool m_collects;
  bool m_isWholeFaceMeshed = false;  // instead of component by component
  Arr<bool> m_isPntUsed;             // of the additional points
};

}

bool facetFaceWithSpecifiedAlgorithm(Face const* face, FacetCntrl const& cntrl, Owner<FacetedTopology>& topology,
                                     int code, bool* usedSeidel, FacetingInfo* info) {
  if (usedSeidel) *usedSeidel = code == FA_TRAPEZOIDS;
  if (info) info->clear();
  if (!face || !topology) return false;
  bool const isDone = FaceFaceter(*face, cntrl, topology, code, usedSeidel, info).run();
  if (!isDone && dbgPrintUnfaceted) printFaceCannotBeFaceted(/*enabled=*/true, face);
  return isDone;
}

bool spansNoArea(Face const& face) {
  Envelope env;
  double size[2];
  return !face.getEnvelope(&env) && !env.getDimensions(size) && size[0] * size[1] <= DOUBLE_EPS;
}

Err shouldUseMinNumUVsForShortEdges(Face const* face, FacetCntrl const& cntrl, bool* result) {
  if (result) *result = false;
  if (!face || !result) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for shouldUseMinNumUVsForShortEdges.");
  Surface const* const surface = face->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
  if (surface->surfaceType() != SURF_TYPE_SURFREV) return ERR_SUCCESS;

  double derivs[2][3];
  if (surface->evaluateAtCenterOfEnvelope(nullptr, derivs))
    return A_FAIL(ERR_FAILURE, 5, "evaluateAtCenterOfEnvelope failed in shouldUseMinNumUVsForShortEdges.");
  Envelope env;
  double size[2];
  if (face->getEnvelope(&env) || env.getDimensions(size)) return ERR_SUCCESS;
  double maxRatio;
  if (getAspectRatioForMinAngle(std::max(cntrl.m_minTriangleAngle, 0.0), &maxRatio))
    return A_FAIL(ERR_FAILURE, 5, "Cannot determine aspect ratio.");
  *result = vecLength(derivs[0]) * size[0] > LONG_FACE_FACTOR * maxRatio * vecLength(derivs[1]) * size[1];
  return ERR_SUCCESS;
}
