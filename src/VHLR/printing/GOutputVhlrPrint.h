// The output of a print or an export: lines and polygons are collected, mended and drawn through the draw context.
#pragma once

#include "VHLR/printing/GLineProcessorVhlr.h"
#include "VHLR/printing/GOutputVhlr.h"
#include "VHLR/printing/GPolygonProcessorVhlr.h"
#include "VHLR/printing/TracingPumps.h"

// Lives for the two passes over a view. What wasn't flushed is never drawn.
class GOutputVhlrPrint : public GOutputVhlr {
 public:
  // The context isn't owned.
  GOutputVhlrPrint(GContextVhlr* context, bool combinePolygons);

  void preDrawViewportPass(SiftLayer) override {}
  void postDrawViewportPass(SiftLayer) override {}
  // Before the processor's: makes the pipe that its results come through.
  void preDrawViewport(SiftLayer layer, bool supportTransp, bool coincidentLines, bool halloedGaps) override;
  // After the processor's: draws all lines of the viewport.
  void postDrawViewport() override;
  void addLine(GLineVhlr* line) override;
  void flushLines(OwnerArr<GLineVhlr>& pieces) override;
  void addPolygon(GPolygonVhlr* polygon) override;
  void flushPolygons(ElementId element) override;
  uint32_t getBkColor() const override;

  GContextVhlr* getContext() const { return m_context; }
  PumpVhlrOutput& getOutputPump() { return m_outputPump; }

 private:
  PumpVhlrOutput m_outputPump;
  GPolygonProcessorVhlr m_polygonStage;
  GLineProcessorVhlr m_lineStage;
  GContextVhlr* const m_context;
};
