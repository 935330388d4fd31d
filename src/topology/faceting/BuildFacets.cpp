#include "topology/faceting/BuildFacets.h"

#include <algorithm>

#include "Triangulation/Triangulation.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/faces/FaceSwitches.h"
#include "topology/faceting/FacetingAlgorithm.h"
#include "topology/faceting/FacetingInfo.h"

static char const A_SOURCE[] = "Face";

namespace {

constexpr double FLOAT_ACCURACY = 1.7881393432617188e-07;  // 1.5 * 2^-23

// Appends the points of one component, with the records of how they relate to the given boundary points.
class PointBuilder {
 public:
  PointBuilder(Arr<double[2]> const& uvs, Face const& face, Triangulation const& triangulation, FacetCntrl const& cntrl,
               FacetedTopology& topology, FacetingInfo* info)
      : m_uvs(uvs),
        m_face(face),
        m_triangulation(triangulation),
        m_interpolates(!cntrl.m_interpolateBoundary),
        m_topology(topology),
        m_firstPnt(topology.numPoints()),
        m_info(info),
        m_collects(info && triangulation.providesVertexInfo()) {
    if (m_collects && info->m_vertexInfos.size() != m_firstPnt) {
      A_WARN(5, "Invalid input for buildFacets.");
      stopCollecting();
    }
  }

  // A planar face has one normal, which all of its components share.
  Err prepareNormals() {
    if (m_face.surfaceType() == SURF_TYPE_PLANE) {
      XYZ pnt, normal;
      m_face.evaluate(m_uvs[0], pnt, nullptr, nullptr, normal);
      if (DebugModes::UseFacetsFloatAccuracyCorrection.isSet())
        m_offset = normal * (-FLOAT_ACCURACY * std::fabs(vecDot(pnt, normal)));
      if (m_topology.getDistributionOfNormals() == FacetedTopology::OnePerFace) {
        float const single[3] = {float(normal.x), float(normal.y), float(normal.z)};
        float known[3];
        m_topology.getSingleNormal(known);
        if (!vecAlmostEqual(single, known)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for buildFacets.");
      } else if (m_firstPnt == 0) {
        m_topology.setDistributionOfNormals(FacetedTopology::OnePerFace, normal);
      }
    }
    if (m_topology.getDistributionOfNormals() == FacetedTopology::OnEachFacet)
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for buildFacets.");
    m_hasSingleNormal = m_topology.getDistributionOfNormals() == FacetedTopology::OnePerFace;
    return ERR_SUCCESS;
  }

  // Puts the boundary records of the component, if it brings its own, behind those of the face.
  Err mergeBndInfo(TriInputBndInfo const* componentBndInfo) {
    if (!m_collects) return ERR_SUCCESS;
    m_info->m_vertexInfos.resize(m_firstPnt + m_uvs.size());
    if (!componentBndInfo) return ERR_SUCCESS;

    TriInputBndInfo& merged = m_info->m_bndInfo;
    if (TriInputBndInfo::getNumVertsInTriInputBndInfo(&merged, &m_inputShift, nullptr, /*check=*/true))
      return A_FAIL(ERR_FAILURE, 5, "getNumVertsInTriInputBndInfo failed in buildFacets.");
    if (m_inputShift == 0 || m_firstPnt == 0) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                    "Invalid input for buildFacets: inputVertIdxShift and facetingVertIdxShift should be positive.");
    }
    int numNew;
    if (TriInputBndInfo::getNumVertsInTriInputBndInfo(componentBndInfo, &numNew, nullptr, /*check=*/true))
      return A_FAIL(ERR_FAILURE, 5, "getNumVertsInTriInputBndInfo failed in buildFacets.");
    if (componentBndInfo->m_hasArtificialEdgeSegs) merged.m_hasArtificialEdgeSegs = true;
    if (componentBndInfo->m_hasTips) merged.m_hasTips = true;
    merged.m_numPntsInLoop.appendAll(componentBndInfo->m_numPntsInLoop);
    merged.m_triInputEdgeSegsOnFace.resize(m_inputShift);
    merged.m_triInputEdgeSegsOnFace.appendAll(componentBndInfo->m_triInputEdgeSegsOnFace);
    merged.m_triInputEdgeSegsOnFace.resize(m_inputShift + numNew);
    return ERR_SUCCESS;
  }

  Err appendPnts() {
    m_topology.reservePoints(m_uvs.size());
    for (int i = 0; i < m_uvs.size(); ++i) {
      Segment segment;
      bool const isOnSegment = findSegment(i, &segment);
      XYZ pnt, normal;
      UV uv(m_uvs[i]);
      if (isOnSegment) {
        placeOnChord(segment, pnt, uv);
        if (!m_hasSingleNormal) m_face.evaluate(m_uvs[i], nullptr, nullptr, nullptr, normal);
      } else {
        m_face.evaluate(uv, pnt, nullptr, nullptr, m_hasSingleNormal ? nullptr : static_cast<double*>(normal));
      }
      pnt = pnt + m_offset;
      if (m_topology.setPoint(m_firstPnt + i, pnt, m_hasSingleNormal ? nullptr : static_cast<double*>(normal), false,
                              uv)) {
        m_topology.clear();
        if (m_info) m_info->clear();
        return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  void finish() {
    if (m_collects) m_info->m_hasVertexInfos = true;
  }

 private:
  struct Segment {
    int prev = -1, next = -1;
    double param = 0;
  };

  // Whether the point belongs on the chord of a boundary segment instead of on the surface. Also records what it is.
  bool findSegment(int i, Segment* segment) {
    bool const isAdded = (m_interpolates || m_collects) && m_triangulation.isAddedBoundaryPoint(i);
    bool const isGiven = m_collects && m_triangulation.isOriginalBoundaryPoint(i);
    bool const interpolate = m_interpolates && isAdded;
    bool const asks = interpolate || isGiven;
    if (asks && m_triangulation.queryInterpolationData(i, &segment->prev, &segment->next, &segment->param)) {
      A_WARN(5, "queryInterpolationData failed.");
      stopCollecting();
      return false;
    }
    if (m_collects) {
      FacetingVertexInfo& info = m_info->m_vertexInfos[m_firstPnt + i];
      info.m_kind = FacetingVertexInfo::OTHER_POINT;
      if (asks) {
        info.m_kind = isAdded ? FacetingVertexInfo::ADDED_BOUNDARY_POINT : FacetingVertexInfo::GIVEN_BOUNDARY_POINT;
        info.m_prevOrigVertIdx = segment->prev + m_inputShift;
        info.m_nextOrigVertIdx = segment->next + m_inputShift;
        info.m_param = segment->param;
      }
    }
    if (!interpolate) return false;
    int const numPnts = m_uvs.size();
    if (std::min(segment->prev, segment->next) >= 0 && std::max(segment->prev, segment->next) < numPnts) return true;
    A_WARN(5, "Index into uv array is out of bounds in buildFacets; omitting interpolation.");
    stopCollecting();
    return false;
  }

  void placeOnChord(Segment const& segment, XYZ& pnt, UV& uv) const {
    UV const prev(m_uvs[segment.prev]), next(m_uvs[segment.next]);
    XYZ start, end;
    m_face.evaluate(prev, start);
    m_face.evaluate(next, end);
    pnt = start * (1 - segment.param) + end * segment.param;
    uv = prev * (1 - segment.param) + next * segment.param;
  }

  void stopCollecting() {
    m_collects = false;
    if (m_info) m_info->clear();
  }

  Arr<double[2]> const& m_uvs;
  Face const& m_face;
  Triangulation const& m_triangulation;
  bool const m_interpolates;
  FacetedTopology& m_topology;
  int const m_firstPnt;
  FacetingInfo* const m_info;
  bool m_collects;
  int m_inputShift = 0;  // of the component's boundary points among those of the face
  bool m_hasSingleNormal = false;
  XYZ m_offset;
};

void appendFacets(Arr<int[3]> const& triangles, int firstPnt, bool reversed, FacetedTopology& topology) {
  int const firstFacet = topology.numFacets();
  topology.reserveFacets(triangles.size());
  for (int i = 0; i < triangles.size(); ++i) {
    int const* const corners = triangles[i];
    int const facet[3] = {firstPnt - 1 + corners[reversed ? 2 : 0], firstPnt - 1 + corners[1],
                          firstPnt - 1 + corners[reversed ? 0 : 2]};
    topology.setFacet(firstFacet + i, facet);
  }
}

}

Err buildFacets(Arr<double[2]> const* uvs, Arr<int[3]> const* triangles, Face const* face,
                Owner<Triangulation> const* triangulation, FacetCntrl const& cntrl, Owner<FacetedTopology>& topology,
                FacetingInfo* info, TriInputBndInfo const* componentBndInfo) {
  if (!uvs || uvs->empty() || !triangles || !face || !triangulation || !*triangulation || !topology ||
      (componentBndInfo && !info)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for buildFacets.");
  }
  if (!face->getSurface()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Face has no surface in buildFacets.");

  int const firstPnt = topology->numPoints();
  // A topology that stays too small refuses the points.
  if (topology->getMaxNumPoints() - firstPnt <= uvs->size())
    (void)FacetedTopology::upgradeFacetedTopology(topology, FacetedTopology::FT_WIDE);

  PointBuilder points(*uvs, *face, **triangulation, cntrl, *topology, info);
  if (Err err = points.prepareNormals()) return err;
  if (Err err = points.mergeBndInfo(componentBndInfo)) return err;
  if (Err err = points.appendPnts()) return err;
  appendFacets(*triangles, firstPnt, isFaceAgainstParameters(face), *topology);
  points.finish();
  return ERR_SUCCESS;
}

bool useExtraStretch(int code, Surface const* surface, double const factors[2], int* direction, double* ratio) {
  if (!surface || !factors || !direction || !ratio) return A_FAIL(false, 5, "Invalid input to useExtraStretch.");
  *direction = -1;
  *ratio = 1;
  if (code != FA_DELAUNAY && code != FA_REFINED_DELAUNAY) return false;
  if (surface->surfaceType() == SURF_TYPE_PLANE) return false;
  for (int i = 0; i < 2; ++i)
    if (!(factors[i] > DOUBLE_EPS && factors[i] < UNSET_DOUBLE)) return false;
  int const smaller = factors[1] < factors[0] ? 1 : 0;
  double const quotient = factors[1 - smaller] / factors[smaller];
  if (almostEqual(quotient, 1)) return false;
  *direction = smaller;
  *ratio = quotient;
  return true;
}
