#include "VHLR/printing/GPolygonProcessorVhlr.h"

#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/PolygonUnion.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlrUtil";

GStorePolygonVhlr::GStorePolygonVhlr(GPolygonVhlr const& polygon)
    : m_attr(polygon.getAttr()), m_points(polygon.getCorners().m_points), m_uvs(polygon.getCorners().m_uvs) {}

GPolygonProcessorVhlr::GPolygonProcessorVhlr(GContextVhlr* context, bool combinePolygons)
    : m_context(context), m_combinePolygons(combinePolygons) {
  if (!context) dbgStop("Assertion failed: line %d of %s\n", __LINE__, A_SOURCE);
}

GPolygonProcessorVhlr::~GPolygonProcessorVhlr() = default;

void GPolygonProcessorVhlr::addPolygon(Owner<GPolygonVhlr> polygon) {
  GPolymeshAttrVhlr const& attr = *polygon->getAttr();
  ElementsVhlr& elements = m_elements[polygon->m_paintOrder];
  GFaceStorageVhlr& face = elements[attr.m_elementAttr->getElementId()].m_faces[attr.m_faceId];
  if (!polygon->hasUVs()) face.m_allHaveUVs = false;
  face.m_colors[polygon->m_color & COLOR_MASK].append(new GStorePolygonVhlr(*polygon));
}

void GPolygonProcessorVhlr::flush(ElementId element) {
  for (auto& [paintOrder, elements] : m_elements) {
    if (element == ElementId(-1)) {
      for (auto& [id, storage] : elements) drawElement(storage);
      elements.clear();
    } else if (auto const found = elements.find(int(element)); found != elements.end()) {
      drawElement(found->second);
      elements.erase(found);
    }
  }
}

void GPolygonProcessorVhlr::drawElement(GElementStorageVhlr& element) {
  for (auto& [id, face] : element.m_faces) {
    if (m_combinePolygons) {
      drawFaceAsUnion(face, *m_context);
    } else {
      drawFace(face);
    }
  }
}

void GPolygonProcessorVhlr::drawFace(GFaceStorageVhlr& face) {
  m_context->preDrawPolygons();
  Arr<double[2]> const noUVs;
  Arr<int> counts(1);
  for (auto& [color, polygons] : face.m_colors) {
    for (int i = 0; i < polygons.size(); ++i) {
      GStorePolygonVhlr const& polygon = *polygons[i];
      counts[0] = polygon.m_points.size();
      m_context->drawRegionOwner(polygon.m_attr.get(), color, counts, polygon.m_points,
                                 face.m_allHaveUVs ? polygon.m_uvs : noUVs);
    }
    polygons.clear();
  }
  m_context->postDrawPolygons();
}
