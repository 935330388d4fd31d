// Ends of the hidden-line engine that keep what comes out of it.
#pragma once

#include "VHLR/bsp/GPolygonVhlr.h"
#include "VHLR/printing/GOutputVhlr.h"
#include "VHLR/printing/TracingPumps.h"

double getArea(GPolygonVhlr const& polygon);  // on the page

// On white paper.
class RecordingOutput : public GOutputVhlr {
 public:
  OwnerArr<GPolygonVhlr> m_polygons;
  int m_numFlushes = 0;

  void preDrawViewportPass(SiftLayer) override {}
  void postDrawViewportPass(SiftLayer) override {}
  void preDrawViewport(SiftLayer, bool, bool, bool) override {}
  void postDrawViewport() override {}
  void addLine(GLineVhlr* line) override { delete line; }
  void flushLines(OwnerArr<GLineVhlr>&) override {}
  void addPolygon(GPolygonVhlr* polygon) override { m_polygons.append(polygon); }
  void flushPolygons(ElementId) override { ++m_numFlushes; }
  uint32_t getBkColor() const override { return 0xFFFFFF; }

  // Of what shows the face, in x and y; null: of everything.
  double getVisibleArea(GBspTreeObjVhlr const* face) const;
};

class RecordingPump : public PumpTracing {
 public:
  OwnerArr<GLineVhlr> m_lines;

  void push(Owner<GLineVhlr> line) override { m_lines.append(std::move(line)); }
};
