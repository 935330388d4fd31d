/*
 * Adds the faces of a prepared set to a Geometry, or takes them all out again when one can't be
 * built. buildGeometryFromFaces first lets checkComponents reject hopeless sets, then has a
 * ShellBuilder add face after face. While adding, the builder notes the highest point of each
 * closed component; for a solid, turnInwardComponents uses these points and the built faces to
 * find components that face inwards and flips them. The builder remembers the face and edge counts
 * of the body at its construction, so it has to be made before the first face is added.
 */
#include "builders/tessellated/ShellConstruction.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/tessellated/FacePreparation.h"
#include "builders/tessellated/TessLoopEdges.h"
#include "curves/loops/CurveLoop.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/faces/Face.h"
#include "topology/geometry/FacesRemovalEdgeCleaner.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "TessShapeUtils";

using IssueType = TessellatedBuildIssueType;

namespace {

// The highest point of a closed component, and where the edges go from there.
struct TopPoint {
  // Index of a shared point, -1 until one is met.
  int m_point = -1;
  crs::Set<int> m_neighbours;
};

// Holds the state of one attempt at a set. Most members refer to the caller's data, which must
// outlive the builder.
class ShellBuilder {
 public:
  ShellBuilder(Arr<TessFaceDesc> const& faceSet, Arr<TessFaceData> const& faceData, Arr<XYZ> const& partitionPoints,
               TessEdgeMap const& edges, Arr<TessComponent> const& components, int faceSetIndex, Geometry& geometry,
               Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log)
      : m_faceSet(faceSet),
        m_faceData(faceData),
        m_partitionPoints(partitionPoints),
        m_edges(edges),
        m_components(components),
        m_faceSetIndex(faceSetIndex),
        m_geometry(geometry),
        m_counters(counters),
        m_log(log),
        m_oldFaceCount(geometry.m_faces.size()),
        m_oldEdgeCount(geometry.getEdgeList().size()),
        m_topPoints(components.size()),
        m_builtFaces(faceSet.size()) {}

  // False: the face can't be built, and an issue says why.
  bool addFace(int f, bool isSolid) {
    TessFaceData const& data = m_faceData[f];
    OwnerArr<CurveLoop> loops;
    getLoopEdges(data, m_loopEdges);
    // There is no increment here because the inner loop moves i on. It relies on getLoopEdges
    // putting the edges of a loop next to each other.
    for (int i = 0; i < m_loopEdges.size();) {
      int const l = m_loopEdges[i].m_loop;
      Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
      m_loopPoints.clear();
      for (; i < m_loopEdges.size() && m_loopEdges[i].m_loop == l; ++i) {
        TessLoopEdge const& edge = m_loopEdges[i];
        updateTopPoint(data, edge);
        XYZ const end = getPoint(f, l, edge.m_end);
        loop->append(new GLine(getPoint(f, l, edge.m_start), end, getTag(edge)));
        // The first edge of a loop ends at vertex 0, so the ends come in vertex order: a loop of
        // four has the edges 3-0, 0-1, 1-2 and 2-3 and collects 0, 1, 2, 3. The places reported by
        // keepsClearOfItself depend on this order.
        m_loopPoints.append(end);
      }
      if (!keepsClearOfItself(f, l)) return false;
      bool const isReversed = data.m_loops[l].m_flag == TessLoopData::LOOP_REVERSED;
      // A reversed loop and a flipped face each turn the direction round, and together they cancel
      // out. So a kept loop is flipped in a flipped face, while a reversed loop is flipped only in
      // a face that keeps its orientation.
      if (isReversed != isFlipped(data)) loop->flip();
      loops.append(std::move(loop));
    }

    Plane plane(*data.m_plane);
    // Negating one axis turns the cross product round: X=(1,0,0) and Y=(0,1,0) give (0,0,1), with
    // -Y they give (0,0,-1). This is done on a copy, as the face data is const.
    if (isFlipped(data)) plane.setVecs(plane.getXDir(), -plane.getYDir(), nullptr, nullptr);
    FaceHist const hist(FacetedBRepImportFace, m_faceSetIndex, f);
    Face* const face = m_geometry.addFace(loops, plane, &hist, -1, -1, /*twoSided=*/!isSolid, /*edgeCurves=*/nullptr,
                                          /*projectionDir=*/nullptr, /*edgesById=*/nullptr, /*normalFlipped=*/false,
                                          /*useCurveIdsAsTags=*/true);
    if (!face) {
      record(IssueType::InternalError, {f});
      return A_FAIL(false, 8, "InternalError - Was not able to create a new face");
    }
    face->setRenderStyleId(m_faceSet[f].getMaterialId());
    m_builtFaces[f] = face;
    return true;
  }

  // Only for a set whose components are all closed.
  void turnInwardComponents() {
    Arr<bool> isInward(m_components.size());
    // Decided for every component before the first flip, because facesInward reads the normals of
    // built faces, and flipping changes them.
    for (int c = 0; c < m_components.size(); ++c) isInward[c] = m_components[c].m_faceCount > 0 && facesInward(c);
    for (int f = 0; f < m_builtFaces.size(); ++f)
      if (m_builtFaces[f] && isInward[m_faceData[f].m_component]) Geometry::flipFaceAndEdgeLoops(m_builtFaces[f]);
  }

  // The last face may stand half finished in the body, with an edge that is in no loop yet.
  void removeFaces() {
    {
      // The block ends the cleaner's life before the remaining edges are counted and removed.
      FacesRemovalEdgeCleaner cleaner(&m_geometry);
      // Runs from the back so that the indices still to come stay valid. With 10 old faces and 13
      // now, it removes 12, 11 and 10. m_builtFaces keeps its pointers, so the builder must not be
      // used afterwards.
      for (int i = m_geometry.m_faces.size(); i-- > m_oldFaceCount;)
        m_geometry.removeFace(static_cast<Face*>(m_geometry.m_faces[i]), /*makeInactive=*/false,
                              /*swappedEdges=*/nullptr, /*pOwnerFace=*/nullptr, &cleaner);
    }
    OwnerArr<Edge> const& edges = m_geometry.getEdgeList();
    while (edges.size() > m_oldEdgeCount) m_geometry.removeEdge(edges[edges.size() - 1]);
  }

 private:
  static bool isFlipped(TessFaceData const& data) { return data.m_flip == 1; }

  void record(IssueType::Enum type, std::initializer_list<int> values) const {
    recordBuildIssue(BuildIssueDetail(type, values), m_log, m_counters);
  }

  // --- Loops

  XYZ const& getPoint(int f, int l, int vertex) const {
    // A shared point replaces the face's own vertex, so that neighbouring faces meet exactly; an
    // unshared one is read from the boundary, whose loops have the same indices as m_loops.
    int const id = m_faceData[f].m_loops[l].m_vertexIds[vertex];
    return id >= 0 ? m_partitionPoints[id] : m_faceSet[f].getBoundary()[l][vertex];
  }

  // The same for both faces of an edge: by it the second one finds what the first one made.
  int getTag(TessLoopEdge const& edge) const {
    auto const [low, high] = edge.getKey();
    EdgeHist const hist(FacetedBRepImportEdge, m_faceSetIndex, low, high);
    return m_geometry.getCurGeomGenerator()->updateForEdge(nullptr, hist);
  }

  // Shared points are averages: what was far enough apart may have come closer.
  bool keepsClearOfItself(int f, int l) const {
    double const vertexEps = TessEpsCntrl().getVertexEps(), threshold = 0.5 * vertexEps;
    double distance;
    int i, k;
    // A nonzero result means that the distance could not be measured, and the face is refused just
    // as if it were too small.
    if (getPolylineProximity(m_loopPoints, distance, &threshold, i, k, /*useMeshTolerance=*/false)) {
      record(IssueType::InternalError, {f});
      return false;
    }
    if (distance >= vertexEps + DOUBLE_EPS) return true;
    record(IssueType::TooSmallVertexSegementDistInFinalLoop, {f, l, i, k});
    return false;
  }

  // --- Inside and outside

  void updateTopPoint(TessFaceData const& data, TessLoopEdge const& edge) {
    // Inner loops are passed over because a planar face reaches its greatest height on its outer
    // loop. Open components have no inside, so they need no top point.
    if (edge.m_loop != 0 || edge.m_endId < 0 || m_components[data.m_component].m_hasOpenEdge) return;
    TopPoint& top = m_topPoints[data.m_component];
    if (top.m_point != -1 && top.m_point != edge.m_endId) {
      // Must be strictly higher, so of several points at the same height the first one stays. The
      // top only ever rises, so a point passed over once can't become the top later, and no
      // neighbours of the final one are missed.
      if (!(m_partitionPoints[edge.m_endId].z > m_partitionPoints[top.m_point].z)) return;
      top.m_neighbours.clear();
    }
    top.m_point = edge.m_endId;
    Arr<int> const& ids = data.m_loops[0].m_vertexIds;
    top.m_neighbours.insert(edge.m_startId);
    // The vertex after the end, wrapping round: in a loop of four, the edge from 2 to 3 gives (3 +
    // 1) % 4 = 0. The set keeps a neighbour once even if two faces bring it.
    top.m_neighbours.insert(ids[(edge.m_end + 1) % ids.size()]);
  }

  int findFlattestNeighbour(TopPoint const& top) const {
    int flattest = -1;
    double highest = 0;
    for (int const neighbour : top.m_neighbours) {
      // Made a unit vector so that the slopes compare and not the lengths. From the top no
      // direction rises, so the greatest z is the flattest: -0.2 beats -0.9.
      XYZ dir = m_partitionPoints[neighbour] - m_partitionPoints[top.m_point];
      (void)dir.unit();
      // The first neighbour is taken whatever its slope; compared with the initial 0, a falling
      // edge would never be chosen.
      if (flattest != -1 && !(dir.z > highest)) continue;
      flattest = neighbour;
      highest = dir.z;
    }
    return flattest;
  }

  // Nothing of the component lies above its highest point, so the faces at the flattest edge from there look up.
  bool facesInward(int component) const {
    // Where this can't be decided, an issue is recorded and the answer is false, so the component
    // stays as built and the build goes on.
    TopPoint const& top = m_topPoints[component];
    if (top.m_point == -1 || top.m_neighbours.size() < 2) {
      record(IssueType::InternalLightError, {});
      return A_FAIL(false, 8, "InternalLightError - something very strange - inner logic?");
    }
    // minmax puts the lower number first, as the keys of the map have it.
    auto const edge = m_edges.find(std::minmax({top.m_point, findFlattestNeighbour(top)}));
    Face const* const first = edge == m_edges.end() ? nullptr : m_builtFaces[edge->second.m_firstFace];
    Face const* const second = first ? m_builtFaces[edge->second.m_secondFace] : nullptr;
    if (!first || !second) {
      record(IssueType::InternalLightError, {});
      return A_FAIL(false, 8, "InternalLightError - inner logic?");
    }
    double const z = getNormal(*first).z, otherZ = getNormal(*second).z;
    // The face with the steeper normal decides, since the sign of z says little for a nearly
    // vertical face. With 0.05 and -0.8 the second one counts, and the component faces inwards.
    return (std::abs(otherZ) > std::abs(z) ? otherZ : z) < 0;
  }

  static XYZ getNormal(Face const& face) {
    // One point is enough, as the faces are planar.
    XYZ pnt, normal;
    (void)face.evaluateAtCenterOfEnvelope(pnt, nullptr, nullptr, normal);
    return normal;
  }

  Arr<TessFaceDesc> const& m_faceSet;
  Arr<TessFaceData> const& m_faceData;
  Arr<XYZ> const& m_partitionPoints;
  TessEdgeMap const& m_edges;
  Arr<TessComponent> const& m_components;
  int const m_faceSetIndex;
  Geometry& m_geometry;
  Arr<TessellatedBuildIssue>* const m_counters;
  ShellBuildLog* const m_log;
  int const m_oldFaceCount, m_oldEdgeCount;

  Arr<TopPoint> m_topPoints;  // by component
  Arr<Face*> m_builtFaces;
  Arr<TessLoopEdge> m_loopEdges;
  Arr<XYZ> m_loopPoints;
};

}

// False: the set can't become geometry.
static bool checkComponents(TessShapeFactory::Mode mode, Arr<TessComponent> const& components, bool& isSolid,
                            Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log) {
  // A tetrahedron is the smallest closed body with planar faces.
  constexpr int LEAST_FACES_OF_SOLID = 4;
  for (int c = components.size(); c-- > 0;) {
    if (components[c].m_hasOpenEdge) {
      // An open edge rules out a solid but not a geometry, so the search goes on outside the mode
      // for solids.
      isSolid = false;
      if (mode == TessShapeFactory::SOLIDS_ONLY) return A_FAIL(false, 8, "Surprising, but not critical");
    } else if (components[c].m_faceCount < LEAST_FACES_OF_SOLID) {
      recordBuildIssue(BuildIssueDetail(IssueType::InternalError, {}), log, counters);
      isSolid = false;
      return A_FAIL(false, 8, "InternalError - too few faces for a healthy component with all shared points");
    }
  }
  return true;
}

Err buildGeometryFromFaces(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, Arr<TessFaceData> const& faceData,
                           Arr<XYZ> const& partitionPoints, TessEdgeMap const& edges,
                           Arr<TessComponent> const& components, int faceSetIndex, GeometryOwner& owner,
                           FaceSetStatus& setStatus, bool& hasInvalidData, bool& isSolid, int& builtFaceCount,
                           Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log) {
  setStatus = FSS_NOTHING;
  hasInvalidData = false;
  builtFaceCount = 0;
  if (!owner.ptr() || !owner->getCurGeomGenerator() || components.empty())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");

  // What is returned when only a mesh is left: a cancellation if nothing but solids will do,
  // otherwise success, with setStatus telling the caller about the mesh.
  Err const errOfMesh = mode == TessShapeFactory::SOLIDS_ONLY ? ERR_CANCELLED : ERR_SUCCESS;
  if (!checkComponents(mode, components, isSolid, counters, log)) {
    setStatus = FSS_MESH_ONLY;
    return errOfMesh;
  }

  ShellBuilder builder(faceSet, faceData, partitionPoints, edges, components, faceSetIndex, *owner, counters, log);
  for (int f = 0; f < faceSet.size(); ++f) {
    // The face's entry in m_builtFaces stays null, which the later steps test for.
    if (faceSet[f].getStatus() == TessFaceDesc::Skipped) continue;
    if (!builder.addFace(f, isSolid)) {
      faceSet[f].setStatus(TessFaceDesc::GeomUnusable);
      hasInvalidData = true;
      isSolid = false;
      setStatus = FSS_MESH_ONLY;
      builtFaceCount = 0;
      builder.removeFaces();
      return errOfMesh;
    }
    ++builtFaceCount;
  }
  // Here isSolid still holds only if checkComponents found each component closed and with at least
  // four faces.
  if (isSolid) builder.turnInwardComponents();
  return ERR_SUCCESS;
}
