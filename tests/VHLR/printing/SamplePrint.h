// A draw context for hidden lines in front of a host that writes down what it is given. Page and model are the same.
#pragma once

#include <vector>

#include "VHLR/bsp/SampleDrawing.h"
#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/GStoreLineVhlr.h"
#include "pictor/draw/GRecordingContext.h"
#include "pictor/draw/GView.h"

struct SamplePrint {
  struct Polyline {
    std::vector<XYZ> m_points;
    double m_params[2];
    uint32_t m_color;
  };

  GRecordingContext m_host;
  GView m_view;
  GContextVhlr m_context{&m_host};

  SamplePrint();
  std::vector<Polyline> getPolylines() const;  // that the host received
  std::vector<GRecordingContext::Entry> getRegions() const;
};

// By x: one is enough where lines run along x.
std::vector<std::vector<double>> getXs(std::vector<SamplePrint::Polyline> const& polylines);

Owner<GStoreLineVhlr> makeStoreLine(GLineAttrVhlr* attr, XYZ const& p0, XYZ const& p1, int numTransparent = 0);
