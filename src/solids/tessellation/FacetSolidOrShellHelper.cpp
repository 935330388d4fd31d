// How the faces of a body become one mesh is told in docs/how-it-works.md.
#include "solids/tessellation/FacetSolidOrShellHelper.h"

#include <algorithm>
#include <numeric>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/PointSets.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/nodes/GLod.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "solids/tessellation/JoinVerticesAtTips.h"
#include "solids/tessellation/TriangleTesterToAvoidSpanningTriangles.h"
#include "solids/tessellation/TriangulatedSolidOrShell.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SolidUtils";

namespace {

constexpr Err ERR_REPEATED_SIDE = Err(109);  // a triangle side is used twice in one direction
constexpr int MAX_RUNS = 3;
constexpr int RAISED_LOD = 8;
constexpr double REFINED_ACCURACY = 0.25;  // of the default one

DebugModes::DebugMode const s_handlesSingularities(
    "EnableExperimentalSingularityHandlingInSolidFaceting", 5,
    "Enable experimental code to handle singularities better in solid faceting.");

}

FacetSolidOrShellHelper::FacetSolidOrShellHelper(FacetCntrl const& facetCntrl) : m_facetCntrl(facetCntrl) {
  // Neighbouring faces must take the same points of an edge.
  m_facetCntrl.m_useMinNumUVsForShortEdges = true;
  m_facetCntrl.m_avoidSpanningTriangles = true;
}

Err FacetSolidOrShellHelper::triangulateShellComponent(Arr<Face const*> const& faces, TriangulatedShellComponent& out) {
  out.clear();
  if (faces.empty()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for FacetSolidOrShellHelper::triangulateShellComponent.");
  }
  for (int run = 0; run < MAX_RUNS && (run == 0 || refineControl()); ++run) {
    clear();
    Err const err = tryOnce(faces, out);
    if (err != ERR_REPEATED_SIDE) return err;
    out.clear();
  }
  return A_FAIL(ERR_FAILURE, 5,
                "Triangulated solid or shell is invalid, possibly due to coarse faceting for a small or long, thin "
                "object; using finer tolerances did not help.");
}

void FacetSolidOrShellHelper::clear() {
  m_faceArr.clear();
  m_faceFacetingInfos.clear();
  m_firstOutVertRefs.clear();
  m_triStructure.clear();
  m_edgeSegments.clear();
  m_numSegments = 0;
  m_sharesVertices = false;
}

bool FacetSolidOrShellHelper::hasBorder() const {
  return std::any_of(m_edgeSegments.begin(), m_edgeSegments.end(),
                     [](auto const& entry) { return entry.first->isSingleSided(nullptr); });
}

// Where the boundary of a face touches itself, its triangles may mix up the vertices that lie there, or leave one out.
static void joinVerticesInOnePlace(TriangulatedShellComponent& mesh) {
  Arr<Arr<int>> groups;
  if (findDuplicate3DPoints(mesh.getVertices(), &groups, DOUBLE_EPS) || groups.empty()) return;
  std::vector<int> newIndices(mesh.getVertexCount());
  std::iota(newIndices.begin(), newIndices.end(), 0);
  for (Arr<int> const& group : groups)
    for (int const vert : group) newIndices[vert] = group.front();
  Arr<XYZ> vertices;
  for (int i = 0; i < mesh.getVertexCount(); ++i) {
    bool const isFirst = newIndices[i] == i;
    newIndices[i] = isFirst ? vertices.size() : newIndices[newIndices[i]];
    if (isFirst) vertices.append(mesh.getVertex(i));
  }
  Arr<int[3]> triangles;
  for (TriangleInShellComponent const& triangle : mesh.getTriangles()) {
    int corners[3];
    triangle.getVertexIndices(corners);
    for (int& corner : corners) corner = newIndices[corner];
    if (corners[0] != corners[1] && corners[1] != corners[2] && corners[2] != corners[0])
      std::copy_n(corners, 3, triangles.extend());
  }
  TriangulatedShellComponent joined(std::move(vertices), triangles);
  bool hasRepeatedSides;
  joined.computeClosedFlag(&hasRepeatedSides);
  if (!hasRepeatedSides) mesh = std::move(joined);
}

// False: it can't get any finer.
bool FacetSolidOrShellHelper::refineControl() {
  int const maxLod = LODManager::getMaxLod(), raisedLod = std::min(RAISED_LOD, maxLod);
  if (m_facetCntrl.m_useLod && m_facetCntrl.m_lod < maxLod) {
    m_facetCntrl.m_lod = m_facetCntrl.m_lod < raisedLod ? raisedLod : maxLod;
    return true;
  }
  m_facetCntrl.m_useLod = false;
  double const defaultAccuracy = FacetCntrl().m_tolerance;
  if (m_facetCntrl.m_tolerance < defaultAccuracy) return false;
  m_facetCntrl.m_tolerance = REFINED_ACCURACY * defaultAccuracy;
  return true;
}

Err FacetSolidOrShellHelper::tryOnce(Arr<Face const*> const& faces, TriangulatedShellComponent& out) {
  if (Err err = triangulateFaces(faces)) return err == ERR_SINGULAR ? err : ERR_FAILURE;
  if (m_faceArr.size() > 1) {
    if (collectBoundaryInfo()) return ERR_FAILURE;
    TriangulationJoiningInfo joiningInfo;
    if (Err err = computeJoiningInfo(&joiningInfo)) return err == ERR_SINGULAR ? err : ERR_FAILURE;
    if (combineFaceTriangulations(joiningInfo)) return ERR_FAILURE;
  }
  if (Err err = makeTriangulatedShellComponent(out)) return err == ERR_REPEATED_SIDE ? err : ERR_FAILURE;
  bool const mayHaveGap = m_faceArr.size() > 1 && !out.getIsClosed() && !hasBorder();
  if (m_sharesVertices || mayHaveGap) joinVerticesInOnePlace(out);
  if (m_sharesVertices && mayHaveGap && !out.getIsClosed())
    return A_FAIL(ERR_FAILURE, 5, "A face whose boundary touches itself could not be joined to its neighbours.");
  return ERR_SUCCESS;
}

Err FacetSolidOrShellHelper::triangulateFaces(Arr<Face const*> const& faces) {
  for (Face const* const face : faces) {
    if (!face || !face->isActive()) return A_FAIL(ERR_FAILURE, 8, "Null or inactive face.");
    m_faceArr.append(face);
  }
  int const numFaces = m_faceArr.size();
  m_faceFacetingInfos.resize(numFaces);
  Arr<TriangulationData> faceData(numFaces);
  m_firstOutVertRefs.append(0);
  for (int i = 0; i < numFaces; ++i) {
    if (Err err = triangulateFace(*m_faceArr[i], &m_faceFacetingInfos[i], &faceData[i])) return err;
    m_firstOutVertRefs.append(m_firstOutVertRefs.back() + faceData[i].m_vertexPoints.size());
  }
  return m_triStructure.initialize(&faceData);
}

Err FacetSolidOrShellHelper::triangulateFace(Face const& face, FacetingInfo* info, TriangulationData* data) {
  if (!face.getSurface()) return A_FAIL(ERR_FAILURE, 8, "Face has no surface; please file a SPR.");
  bool const hasTester = installTriangleTester(face);
  Owner<FacetedTopology> topology = FacetedTopology::createFacetedTopology(FacetedTopology::FT_DOUBLE);
  bool const isDone = face.facet(m_facetCntrl, topology, /*usedSeidel=*/nullptr, info);
  if (hasTester) m_facetCntrl.unsetTriangleTester();
  if (!isDone) return A_FAIL(ERR_FAILURE, 5, "Face::facet failed; aborting solid faceting.");
  if (!info->m_hasVertexInfos)
    return A_FAIL(ERR_FAILURE, 5, "Face::facet did not set output FacetingInfo; aborting solid faceting.");
  if (topology->numPoints() < 3)
    return A_FAIL(ERR_FAILURE, 5, "Expected at least three triangulation vertices for a face.");
  if (Err err = setTriangulationDataFromFacetedTopology(topology.get(), data, /*checkSingularEdges=*/true, info))
    return err;
  if (info->m_bndInfo.m_hasTips) joinVerticesAtTips(*info, *data);
  return ERR_SUCCESS;
}

// Without one, triangles around an apex may reach across it. The face is cut into facets all the same.
bool FacetSolidOrShellHelper::installTriangleTester(Face const& face) {
  Surface const* const surface = face.getSurface();
  bool avoid[2] = {false, false};
  for (int i = 0; i < 2; ++i) {
    if (!shouldAvoidSpanningTriangles(surface, i, &avoid[i])) continue;
    A_WARN(8,
           "shouldAvoidSpanningTriangles failed in solid faceting; faceted solid may be \"collapsed\" near a "
           "singularity.");
    return false;
  }
  if (!s_handlesSingularities.isSet() || (!avoid[0] && !avoid[1])) return false;
  Err err;
  Owner<FaceFacetingTriangleTester> tester(new TriangleTesterToAvoidSpanningTriangles(surface, avoid, &err));
  if (err) {
    A_WARN(8,
           "Null or invalid triangle tester for solid faceting; faceted solid may be \"collapsed\" near a "
           "singularity.");
    return false;
  }
  return !m_facetCntrl.setTriangleTester(tester);
}

Err setTriangulationDataFromFacetedTopology(FacetedTopology const* topology, TriangulationData* out,
                                            bool checkSingularEdges, FacetingInfo const* facetingInfo) {
  if (out) *out = {};
  if (!topology || !out || (checkSingularEdges && !facetingInfo))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for setTriangulationDataFromFacetedTopology.");
  out->m_vertexPoints.reserve(topology->numPoints());
  for (double const(&pnt)[3] : topology->getPoints()) out->m_vertexPoints.append(XYZ(pnt));
  out->m_triangleVertIndices = topology->getFacets();
  if (!checkSingularEdges) return ERR_SUCCESS;

  TriInputBndInfo const& bndInfo = facetingInfo->m_bndInfo;
  int numPnts;
  if (TriInputBndInfo::getNumVertsInTriInputBndInfo(&bndInfo, &numPnts, nullptr, /*check=*/true))
    return A_FAIL(ERR_FAILURE, 8, "pFacetingInfo is probably invalid in setTriangulationDataFromFacetedTopology.");
  if (bndInfo.m_triInputEdgeSegsOnFace.size() != numPnts) {
    return A_FAIL(ERR_FAILURE, 8,
                  "Inconsistent faceting information in solid faceting: numTriInputEdgeSegsOnFace != "
                  "numTriInputVerts.");
  }
  // The points along a pole may be gone from the records, and facets near it don't keep to the tolerance.
  if (!bndInfo.m_hasArtificialEdgeSegs) return ERR_SUCCESS;

  TriangulationStructure structure;
  if (structure.initializeOneFaceStructure(out)) return ERR_FAILURE;
  if (s_handlesSingularities.isSet()) return structure.getTriangulationData(out) ? ERR_FAILURE : ERR_SUCCESS;
  return A_FAIL(ERR_SINGULAR, 5, "Singularity removal has not yet been implemented in solid faceting.");
}

Err FacetSolidOrShellHelper::combineFaceTriangulations(TriangulationJoiningInfo const& joiningInfo) {
  if (s_dbgDrawSolidFaceting) m_triStructure.debugDrawTriangulationJoiningInfo(&joiningInfo);
  if (Err err = m_triStructure.insertVertices(&joiningInfo.m_insertionList)) return err;
  return m_triStructure.mergeVertices(&joiningInfo.m_mergeList);
}

Err FacetSolidOrShellHelper::makeTriangulatedShellComponent(TriangulatedShellComponent& out) const {
  TriangulationData data;
  if (m_triStructure.getTriangulationData(&data)) return ERR_FAILURE;
  out = TriangulatedShellComponent(std::move(data.m_vertexPoints), data.m_triangleVertIndices);
  bool hasRepeatedSides;
  out.computeClosedFlag(&hasRepeatedSides);
  return hasRepeatedSides ? ERR_REPEATED_SIDE : ERR_SUCCESS;
}
