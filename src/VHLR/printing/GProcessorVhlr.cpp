#include "VHLR/printing/GProcessorVhlr.h"

#include <utility>

#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/GOutputVhlrPrint.h"
#include "VHLR/printing/MeshFaces.h"
#include "VHLR/printing/PrintingModes.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/DrawDebugModes.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlrUtil";

// Shorter lines don't show. Squared.
static constexpr double MIN_LINE_LENGTH_SQR = 1e-6;

GProcessorVhlr::GProcessorVhlr(GOutputVhlr* output, Outline const& page) : m_page(page), m_output(output) {
  if (!output) dbgStop("Assertion failed: line %d of %s\n", __LINE__, A_SOURCE);
}

GProcessorVhlr::~GProcessorVhlr() { m_forkPump.assignAndPrime(nullptr); }

// Faces

GBspTreeObjVhlrBase* GProcessorVhlr::addObj(Owner<GBspTreeObjVhlrBase> face) {
  if (m_isSorted) A_WARN(8, "Triangles are already sorted.");
  GBspTreeObjVhlrBase* const added = face.get();
  m_objects.append(std::move(face));
  m_extent.addPoint(XYZ(added->getMinX(), added->getMinY(), added->getMinZ()));
  m_extent.addPoint(XYZ(added->getMaxX(), added->getMaxY(), added->getMaxZ()));
  return added;
}

void GProcessorVhlr::addPolymesh(GPolymeshAttrVhlr* attr, FacetedTopology const* mesh, Arr<double[3]> const& points,
                                 Arr<double[2]> const& uvs, bool hasUVs, bool twoSided, bool reversed) {
  OwnerArr<GBspTreeObjVhlrBase> faces;
  makeFacesOfMesh(attr, *mesh, points, hasUVs ? &uvs : nullptr, twoSided, reversed, faces);
  for (int i = 0; i < faces.size(); ++i) addObj(std::move(faces.slot(i)));
}

GBspTreeObjVhlrBase* GProcessorVhlr::addPolygon(GPolymeshAttrVhlr* attr, Arr<double[3]> const* points,
                                                Arr<double[2]> const* uvs) {
  return addObj(Owner<GBspTreeObjVhlrBase>(new GConvexVhlr(*points, uvs, XYZ(0, 0, 1), attr)));
}

static bool hidesCoincidentLines(GOutputVhlr* output) {
  auto const* const print = dynamic_cast<GOutputVhlrPrint const*>(output);
  return (print && print->getContext()->getMaskCoincidentLines()) || DebugModes::GfxUseFloatFacetedTopolForVHLR.isSet();
}

void GProcessorVhlr::updateTriangles(bool paintObjects) {
  m_tree.reset(new GBspTreeVhlr(m_output, m_page, paintObjects));
  for (int i = 0; i < m_objects.size(); ++i) m_tree->insert(m_objects[i]);
  m_isSorted = true;
  if (m_objects.empty()) return;

  RefPtr<GViewportAttrVhlr> const viewport(new GViewportAttrVhlr);
  viewport->m_hidesCoincidentLines = hidesCoincidentLines(m_output);
  RefPtr<GElementAttrVhlr> const element(new GElementAttrVhlr(viewport.get(), nullptr, SiftNone));
  RefPtr<GPolymeshAttrVhlr> const attr(new GPolymeshAttrVhlr(element.get()));
  attr->m_color = m_output->getBkColor() & COLOR_MASK;
  XYZ const corner(0, 0, m_extent.m_min[2] - 0.5);
  XYZ const corners[4] = {corner, corner, corner, corner};
  m_tree->sortAndPaint(GQuadVhlr(corners, nullptr, XYZ(0, 0, 1), attr.get()));
  m_output->flushPolygons(ElementId(-1));
}

// Lines and points

void GProcessorVhlr::preDrawViewport(PumpVhlrOutput& output) { m_forkPump.prime(this, output); }
void GProcessorVhlr::postDrawViewport() { m_forkPump.flush(); }

void GProcessorVhlr::traceLine(GLineAttrVhlr* attr, double const p0[3], double const p1[3], double t0, double t1) {
  m_forkPump.reserve(1);
  forkLineToTrace(m_forkPump, attr, p0, p1, t0, t1);
}

void GProcessorVhlr::forkLineToTrace(PumpFork& pump, GLineAttrVhlr* attr, double const p0[3], double const p1[3],
                                     double t0, double t1) {
  bool const mayBeTiny =
      attr->getLineType() == VhlrLineFaceFilling && !DebugModes::GfxDontDrawSmallFillPatternLinesInVHLR.isSet();
  if (!mayBeTiny && vecDist2dSqr(p0, p1) < MIN_LINE_LENGTH_SQR) return;
  pump.push(Owner<GLineVhlr>(new GLineVhlr(attr, p0, p1, t0, t1)));
}

void GProcessorVhlr::tracePoint(GLineAttrVhlr* attr, double const p[3]) {
  m_forkPump.reserve(1);
  m_forkPump.push(Owner<GLineVhlr>(new GLineVhlr(attr, p, p, 0, 1)));
}

void GProcessorVhlr::traceLine(PumpTracing& pump, Owner<GLineVhlr> line) const {
  if (!m_isSorted) return A_WARN(8, "Invalid call. Triangles are not sorted yet.");
  pump.setSequence(line->m_sequence);
  m_tree->traceLine(pump, *line);
}

bool GProcessorVhlr::getPointVisible(GPointVhlr* point, SiftLayer layer) const {
  Owner<GPointVhlr> const owned(point);
  if (!m_isSorted) return A_FAIL(true, 8, "Invalid call. Triangles are not sorted yet.");
  return !m_tree->isPointHidden(*point, layer);
}

// Polygons that hide nothing

void GProcessorVhlr::tracePolygon(GPolymeshAttrVhlr* attr, Arr<double[3]> const& points, double const normal[3]) {
  if (!m_isSorted) return A_WARN(8, "Invalid call. Triangles are not sorted yet.");
  if (points.size() == 3) {
    XYZ const corners[3] = {points[0], points[1], points[2]};
    m_tree->paintPolygon(GTriangleVhlr(corners, nullptr, ALL_EDGES_VISIBLE, normal, attr));
  } else if (points.size() == 4) {
    XYZ const corners[4] = {points[0], points[1], points[2], points[3]};
    m_tree->paintPolygon(GQuadVhlr(corners, nullptr, normal, attr));
  } else {
    m_tree->paintPolygon(GConvexVhlr(points, nullptr, normal, attr));
  }
}

void GProcessorVhlr::tracePolymesh(GPolymeshAttrVhlr* attr, FacetedTopology const* mesh, Arr<double[3]> const& points,
                                   bool twoSided, bool reversed) {
  Arr<double[3]> corners;
  for (int i = 0; i < mesh->numFacets(); ++i) {
    FacetOnPage const facet(*mesh, i, points, reversed);
    if (!facet.isWanted(twoSided)) continue;
    corners.clear();
    for (int index : facet.m_indices) corners.append(points[index]);
    tracePolygon(attr, corners, facet.m_normal);
  }
  if (attr->m_flags & GPolymeshAttrVhlr::PF_UNION) m_output->flushPolygons(ElementId(-1));
}
