// Tags for the lines that bridge the gaps of an offset loop.
#pragma once

#include "curves/loops/TrimCurvesOptions.h"
#include "history/GeomGenerator.h"

// They come from the history keys (hA, hB, hC, tag behind the gap, number of the gap). Without a generator there are none.
class OffsetPlanarFaceEdgeLoopGapTagHelper : public GapTagHelper {
 public:
  OffsetPlanarFaceEdgeLoopGapTagHelper(GeomGenerator* generator, int hA, int hB, int hC)
      : m_generator(generator), m_hA(hA), m_hB(hB), m_hC(hC) {}

  int getJogTag(GCurve*, int number, int, int tagAfter) override {
    return m_generator ? m_generator->updateForCurve(nullptr, CurveHist(m_hA, m_hB, m_hC, tagAfter, number)) : -1;
  }

 private:
  GeomGenerator* m_generator;
  int m_hA, m_hB, m_hC;
};
