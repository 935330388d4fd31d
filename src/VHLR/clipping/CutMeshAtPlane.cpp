#include <numeric>

#include "VHLR/clipping/GInterGraph.h"
#include "VHLR/clipping/GNodeClipper.h"
#include "basalt/Vectors.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GNodeClipper";

namespace {

constexpr double ON_PLANE_TOL = 3e-5f;

// --- Equal points of two meshes

// Not a strict order: it is only fit for sorts that bear it.
bool pointIndexLessWithTolerance(double const* p, double const* q, double tol) {
  for (int c = 0; c < 3; ++c)
    if (std::abs(p[c] - q[c]) > tol) return p[c] < q[c];
  return false;
}

// From indices in the first list to those in the second.
crs::Map<int, int> matchPointsWithTolerance(Arr<double[3]> const& first, Arr<double[3]> const& second, double tol) {
  auto sort = [tol](Arr<double[3]> const& pnts) {
    Arr<int> sorted(pnts.size());
    std::iota(sorted.begin(), sorted.end(), 0);
    stableInsertionSort(sorted.begin(), sorted.end(),
                        [&](int a, int b) { return pointIndexLessWithTolerance(pnts[a], pnts[b], tol); });
    return sorted;
  };
  Arr<int> const firstSorted = sort(first), secondSorted = sort(second);
  crs::Map<int, int> matches;
  for (int i = 0, k = 0; i < first.size() && k < second.size();) {
    double const *const p = first[firstSorted[i]], *const q = second[secondSorted[k]];
    if (pointIndexLessWithTolerance(p, q, tol)) {
      ++i;
    } else if (pointIndexLessWithTolerance(q, p, tol)) {
      ++k;
    } else {
      matches.emplace(firstSorted[i++], secondSorted[k]);
    }
  }
  return matches;
}

// --- The cut

class MeshCutter {
 public:
  MeshCutter(FacetedTopology& mesh, Outline const& box, double const planePnt[3], double const planeNormal[3],
             bool isTracking, bool hideCutEdges)
      : m_mesh(mesh),
        m_planePnt(planePnt),
        m_planeNormal(planeNormal),
        m_isTracking(isTracking),
        m_hideCutEdges(hideCutEdges),
        m_numOldPnts(mesh.numPoints()) {
    if (!isTracking) return;
    double const corners[2][3] = {{box.m_min[0], box.m_min[1], box.m_min[2]},
                                  {box.m_max[0], box.m_max[1], box.m_max[2]}};
    m_graph.reset(new MyInterGraph(corners, planePnt, planeNormal));
  }

  // True when the mesh has changed.
  bool cutFacets() {
    bool isClipped = false;
    for (int i = 0; i < m_mesh.numFacets();) {
      Facet const facet = readFacet(i);
      if (facet.isNew) {
        ++i;
      } else if (facet.sign[0] <= 0 && facet.sign[1] <= 0 && facet.sign[2] <= 0) {
        m_mesh.removeFacet(i);  // another one is in its place now
        isClipped = true;
      } else if (facet.sign[0] >= 0 && facet.sign[1] >= 0 && facet.sign[2] >= 0) {
        if (m_isTracking) trackEdgeOnPlane(facet);
        ++i;
      } else {
        cutFacet(i++, facet);
        isClipped = true;
      }
    }
    return isClipped;
  }

  void makeSection(Arr<GNode*>& sectionNodes, Arr<Face*>& sectionFaces) {
    m_graph->findLoops();
    m_graph->makeSectionFace(sectionNodes, sectionFaces);
  }

  void addCap(Face const& section) {
    FacetCntrl cntrl;
    cntrl.m_tolerance = cntrl.m_maxAngle = 1e-9;
    cntrl.m_minTriangleAngle = cntrl.m_triangleSize = -1;
    cntrl.m_interpolateBoundary = cntrl.m_noRefinement = true;
    Owner<FacetedTopology> cap = FacetedTopology::createFacetedTopology(m_mesh.getFlags());
    if (!section.facet(cntrl, cap)) {
      A_WARN(5, "GFace::facet failed in GNodeClipper::clipPolyMesh.");
      return;
    }
    if (m_mesh.hasUVs() && !cap->hasUVs()) addUVs(cap, *section.getSurface());

    // The section looks the way the plane does, into what is kept. Its mirror image at the plane looks out of it.
    Trf mirror;
    mirror.setMirrorTrf(m_planePnt, m_planeNormal);
    cap->transform(mirror);

    // The cap lies on the plane, corners of the mesh only nearly so.
    Arr<int> trackIdx;
    Arr<double[3]> trackPnts;
    for (int const idx : m_trackPnts) {
      trackIdx.append(idx);
      projectOnPlane(m_mesh.getPoints()[idx], m_planePnt, m_planeNormal, trackPnts.extend());
    }
    // Points are never rounded to single precision here. With its tolerance close neighbours would be mixed up.
    auto samePnts = matchPointsWithTolerance(cap->getPoints(), trackPnts, DOUBLE_EPS);
    for (auto& match : samePnts) match.second = trackIdx[match.second];
    m_mesh.append(*cap, &samePnts);
  }

 private:
  struct Facet {
    int idx[3];
    int sign[3];
    double distance[3];
    bool isNew = false;  // a piece of one that has been cut
  };

  // Points with the visibility of the edges that start there.
  struct Polygon {
    int count = 0;
    int idx[4];
    bool isDrawn[4];

    void add(int pnt, bool edgeIsDrawn) {
      idx[count] = pnt;
      isDrawn[count++] = edgeIsDrawn;
    }
  };

  Facet readFacet(int i) const {
    Facet facet;
    m_mesh.getFacet(i, facet.idx);
    for (int k = 0; k < 3; ++k) {
      facet.isNew |= facet.idx[k] >= m_numOldPnts;
      facet.sign[k] = GNodeClipper::findDeviation(m_planePnt, m_planeNormal, m_mesh.getPoints()[facet.idx[k]],
                                                  &facet.distance[k], ON_PLANE_TOL);
    }
    return facet;
  }

  void cutFacet(int i, Facet const& facet) {
    int const edgeFlags = m_mesh.getEdgeFlags(i);
    Polygon polygon;
    int track[2], numTracks = 0;  // one corner at least lies on each side: the plane meets two places of the facet
    bool isFirstLeaving = false;
    for (int k = 0; k < 3; ++k) {
      int const next = (k + 1) % 3;
      bool const isDrawn = edgeFlags >> k & 1, leaves = facet.sign[k] >= 0 && facet.sign[next] < 0;
      if (numTracks == 0) isFirstLeaving = leaves;
      if (facet.sign[k] == 0) {
        track[numTracks++] = facet.idx[k];
        // A corner on the plane is itself the crossing. A new point beside it would tear the mesh there.
        polygon.add(facet.idx[k], leaves ? !m_hideCutEdges : isDrawn);
        continue;
      }
      if (facet.sign[k] > 0) polygon.add(facet.idx[k], isDrawn);
      if (facet.sign[k] * facet.sign[next] >= 0) continue;
      int const crossing = findOrAddCrossing(i, facet, k);
      track[numTracks++] = crossing;
      polygon.add(crossing, leaves ? !m_hideCutEdges : isDrawn);
    }
    if (m_isTracking) trackSegment(track[0], track[1], /*runsBack=*/!isFirstLeaving);
    replaceFacet(i, polygon);
  }

  // On the edge from corner k to the next. The facet on the other side of the edge gets the same point.
  int findOrAddCrossing(int i, Facet const& facet, int k) {
    int const next = (k + 1) % 3, a = facet.idx[k], b = facet.idx[next];
    auto const [place, isNew] = m_crossings.try_emplace({std::min(a, b), std::max(a, b)}, -1);
    if (!isNew) return place->second;

    double const t = std::abs(facet.distance[k] / (facet.distance[k] - facet.distance[next]));
    XYZ pnt, normal;
    UV uv;
    vecLinCom(1 - t, m_mesh.getPoints()[a], t, m_mesh.getPoints()[b], pnt);
    double normals[3][3], uvs[3][2];
    bool const hasNormals = m_mesh.getFacetNormals(i, normals), hasUVs = m_mesh.getFacetUVs(i, uvs);
    if (hasNormals) {
      vecLinCom(1 - t, normals[k], t, normals[next], normal);
      // Between opposite normals the mean says nothing.
      if (normal.length() < 0.25 || normal.unit()) normal = normals[t >= 0.5 ? next : k];
    }
    if (hasUVs) uv = UV(uvs[k]) * (1 - t) + UV(uvs[next]) * t;
    place->second = m_mesh.addPoint(pnt, hasNormals ? &normal.x : nullptr, hasUVs ? static_cast<double*>(uv) : nullptr);
    return place->second;
  }

  void replaceFacet(int i, Polygon const& polygon) {
    bool const isQuad = polygon.count == 4, hasFlags = m_mesh.hasEdgeFlags();
    auto getFlag = [&](int k) { return polygon.isDrawn[k] ? 1 : 0; };
    m_mesh.setFacet(i, polygon.idx);
    // The diagonal of a quadrilateral is hidden.
    if (hasFlags) m_mesh.setEdgeFlags(i, getFlag(0) | getFlag(1) << 1 | (isQuad ? 0 : getFlag(2) << 2));
    if (!isQuad) return;
    int const second[3] = {polygon.idx[2], polygon.idx[3], polygon.idx[0]};
    double normals[3][3];
    bool const hasNormals = m_mesh.getFacetNormals(i, normals);
    m_mesh.addFacet(second, hasNormals ? normals[0] : nullptr,
                    hasFlags ? getFlag(2) | getFlag(3) << 1 : int(FacetedTopology::ALL_EDGES_DRAWN));
  }

  // --- The section

  void trackEdgeOnPlane(Facet const& facet) {
    int track[3], numTracks = 0;
    for (int k = 0; k < 3; ++k)
      if (facet.sign[k] == 0) track[numTracks++] = facet.idx[k];
    if (numTracks == 2) trackSegment(track[0], track[1], /*runsBack=*/facet.sign[1] != 0);
  }

  // runsBack: the facet that is kept runs from b to a there.
  void trackSegment(int a, int b, bool runsBack) {
    m_trackPnts.insert(a);
    m_trackPnts.insert(b);
    // However short it is: without it the section would stay open.
    GInterGraphPoint* const start = m_graph->findOrAddPoint(m_mesh.getPoints()[a]);
    GInterGraphPoint* const end = m_graph->findOrAddPoint(m_mesh.getPoints()[b]);
    if (start == end) return;
    m_graph->addSegment(runsBack ? SectionSegment{end, start} : SectionSegment{start, end});
  }

  static void addUVs(Owner<FacetedTopology>& cap, Surface const& surface) {
    (void)FacetedTopology::upgradeFacetedTopology(cap, FacetedTopology::FT_UVS);
    for (int i = 0; i < cap->numPoints(); ++i) {
      UV uv;
      if (!surface.projectPntToSurf(cap->getPoints()[i], uv)) cap->setUV(i, uv);
    }
  }

  FacetedTopology& m_mesh;
  XYZ const m_planePnt, m_planeNormal;
  bool const m_isTracking, m_hideCutEdges;
  int const m_numOldPnts;                          // points from here on were made by this cut
  crs::Map<std::pair<int, int>, int> m_crossings;  // by the edge, its lower index first
  crs::Set<int> m_trackPnts;                       // that lie on the section
  Owner<MyInterGraph> m_graph;
};

}

NodeClipStatus GNodeClipper::clipPolyMesh(FacetedTopology* mesh, double const planePnt[3], double const planeNormal[3],
                                          Arr<GNode*>* sectionNodes, Arr<Face*>* sectionFaces, bool cap,
                                          bool hideCutEdges) {
  Outline box;
  if (!mesh->getOutline(&box)) return NodeClipOutside;
  bool const isTracking = sectionNodes || sectionFaces || cap;
  bool const addsFlags = (mesh->getFlags() & FacetedTopology::FT_EDGE_FLAGS) && !mesh->hasEdgeFlags() && hideCutEdges;
  if (addsFlags) mesh->createEdgeFlags();

  MeshCutter cutter(*mesh, box, planePnt, planeNormal, isTracking, hideCutEdges);
  bool const isClipped = cutter.cutFacets();
  if (isTracking) {
    Arr<GNode*> ownNodes;
    Arr<Face*> ownFaces;
    Arr<Face*>& faces = sectionNodes && sectionFaces ? *sectionFaces : ownFaces;
    int const numOldFaces = faces.size();
    cutter.makeSection(sectionNodes ? *sectionNodes : ownNodes, faces);
    if (cap)
      for (int i = numOldFaces; i < faces.size(); ++i) cutter.addCap(*faces[i]);
    for (GNode* node : ownNodes) delete node;
  }

  if (isClipped) {
    mesh->compact();
  } else if (addsFlags) {
    mesh->dropEdgeFlags();
  }
  if (mesh->numFacets() == 0) return NodeClipOutside;
  return isClipped ? NodeClipClipped : NodeClipInside;
}
