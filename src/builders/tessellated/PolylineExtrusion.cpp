// Walls as a mesh: two triangles for each piece of a polyline that moves along a vector.
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/tessellated/PolymeshBuilding.h"
#include "builders/tessellated/TessShapeFactory.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/GPolyMesh.h"

static char const A_SOURCE[] = "TessShapeUtils";

namespace {

class PolylineExtrusion {
 public:
  PolylineExtrusion(Arr<double[3]> const& points, double const* vector)
      : m_points(points), m_vector(vector), m_bottomVertices(points.size(), UNUSED) {}

  // False: a part of the polyline was left out.
  bool addPolyline(Arr<int> const& polyline) {
    if (polyline.size() < 2) return A_FAIL(false, 8, "Abused by bad input data - too short polyline - persevering");
    bool isSound = true;
    for (int k = 0; k < polyline.size(); ++k) {
      if (!isPoint(polyline[k]))
        isSound = A_FAIL(false, 8, "Abused by bad input data - nonsensical data - persevering");
      else if (k > 0 && isPoint(polyline[k - 1]))
        isSound &= addSegment(polyline[k - 1], polyline[k]);
    }
    return isSound;
  }

  bool isEmpty() const { return m_segments.empty(); }

  Owner<GPolyMesh> makeMesh() {
    PolymeshData data;
    for (int i = m_points.size(); i-- > 0;) {
      if (m_bottomVertices[i] == UNUSED) continue;
      m_bottomVertices[i] = data.m_points.size();
      data.m_points.append(m_points[i]);
      data.m_points.append(XYZ(m_points[i]) + m_vector);
    }
    for (Segment const& segment : m_segments) {
      // The top vertex of a point follows its bottom vertex. The diagonal from b to the top of a is hidden.
      int const a = m_bottomVertices[segment.from], b = m_bottomVertices[segment.to];
      int const lower[] = {a, b, a + 1}, upper[] = {b, b + 1, a + 1};
      data.m_facets.append(lower);
      data.m_visibilityFlags.append(0b101);
      data.m_facets.append(upper);
      data.m_visibilityFlags.append(0b011);
    }
    int degenerateCount;
    return makePolyMesh(data, degenerateCount);
  }

 private:
  struct Segment {
    int from, to;
  };

  bool isPoint(int index) const { return index >= 0 && index < m_points.size(); }

  bool addSegment(int from, int to) {
    if (from == to)
      return A_FAIL(false, 8, "Abused by bad input data - diuplicate adjacent vertices in polylines - persevering");
    XYZ const step = XYZ(m_points[to]) - XYZ(m_points[from]);
    if (!(step.length() >= TessEpsCntrl().getShortCurveTol()))
      return A_FAIL(false, 8, "Abused by bad input data - too short segments in the polyline - persevering");
    if (vecsAreParallel(step, m_vector))
      return A_FAIL(false, 8, "Abused by bad input data - segments parallel to the extrusion direction - persevering");
    m_segments.push_back({from, to});
    m_bottomVertices[from] = m_bottomVertices[to] = USED;
    return true;
  }

  static constexpr int UNUSED = -1, USED = 0;  // until the mesh gets its points

  Arr<double[3]> const& m_points;
  XYZ const m_vector;
  std::vector<int> m_bottomVertices;  // in the mesh, by point
  std::vector<Segment> m_segments;
};

}

Err TessShapeFactory::extrudePolylinesIntoPolymesh(Arr<double[3]> const& points, Arr<Arr<int>> const& polylines,
                                                   double const* extrusionVector, Owner<GPolyMesh>& mesh,
                                                   ElementId materialId, bool* hasBadData) {
  if (hasBadData) *hasBadData = false;
  mesh.reset();
  if (!extrusionVector || vecIsNull(extrusionVector) || points.empty() || polylines.empty())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments - something is missing");
  if (!(vecLength(extrusionVector) >= TessEpsCntrl().getShortCurveTol()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments - too short extrusion vector");

  PolylineExtrusion extrusion(points, extrusionVector);
  for (int i = polylines.size(); i-- > 0;)
    if (!extrusion.addPolyline(polylines[i]) && hasBadData) *hasBadData = true;
  if (extrusion.isEmpty()) return ERR_SUCCESS;
  mesh = extrusion.makeMesh();
  mesh->m_materialId = materialId;
  return ERR_SUCCESS;
}
