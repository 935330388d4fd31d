#include "VHLR/printing/GOutputVhlrPrint.h"

#include "VHLR/printing/GContextVhlr.h"

GOutputVhlrPrint::GOutputVhlrPrint(GContextVhlr* context, bool combinePolygons)
    : m_polygonStage(context, combinePolygons), m_lineStage(context), m_context(context) {}

void GOutputVhlrPrint::preDrawViewport(SiftLayer layer, bool supportTransp, bool coincidentLines, bool halloedGaps) {
  m_lineStage.preDrawViewport(layer, supportTransp, coincidentLines, halloedGaps);
  m_outputPump.prime(this);
}

void GOutputVhlrPrint::postDrawViewport() {
  m_outputPump.flush();
  m_lineStage.postDrawViewport();
}

void GOutputVhlrPrint::addLine(GLineVhlr* line) {
  m_outputPump.reserve(1);
  m_outputPump.push(Owner<GLineVhlr>(line));
}

void GOutputVhlrPrint::flushLines(OwnerArr<GLineVhlr>& pieces) { m_lineStage.flushLines(pieces); }
void GOutputVhlrPrint::addPolygon(GPolygonVhlr* polygon) { m_polygonStage.addPolygon(Owner<GPolygonVhlr>(polygon)); }
void GOutputVhlrPrint::flushPolygons(ElementId element) { m_polygonStage.flush(element); }

uint32_t GOutputVhlrPrint::getBkColor() const {
  GContextViewportInfo const* const info = m_context->getViewportInfo();
  return info ? info->color : GContextViewportInfo().color;
}
