// Joins the visible pieces of lines, keeps them until their viewport ends, and draws them: first what lies behind
// transparent faces, the most covered first.
#pragma once

#include "VHLR/bsp/GLineVhlr.h"
#include "VHLR/printing/GStoreLineVhlr.h"
#include "pictor/draw/DrawTypes.h"

class GContextVhlr;

class GLineProcessorVhlr {
 public:
  explicit GLineProcessorVhlr(GContextVhlr* context);  // not owned
  virtual ~GLineProcessorVhlr();

  GContextVhlr* getContext() const { return m_context; }
  bool getSupportTransp() const { return m_supportTransp; }
  void setSupportTransp(bool on) { m_supportTransp = on; }
  bool getHalloedGaps() const { return m_halloedGaps; }
  void setHalloedGaps(bool on) { m_halloedGaps = on; }
  bool getCoincidentLines() const { return m_coincidentLines; }
  void setCoincidentLines(bool on) { m_coincidentLines = on; }

  void preDrawViewport(SiftLayer layer, bool supportTransp, bool coincidentLines, bool halloedGaps);
  void preDrawViewportPass(SiftLayer) {}
  void postDrawViewportPass(SiftLayer) {}
  // Takes out covered lines and cuts halos where the viewport asks for it, and draws everything.
  void postDrawViewport();

  // The visible pieces of one line. They stay with the caller, but may be turned round.
  void flushLines(OwnerArr<GLineVhlr>& pieces);
  void flushOneLine(GLineAttrVhlr* attr, uint32_t color, double const p0[3], double const p1[3], double t0, double t1,
                    int numTransparent);
  // Draws the lines that were collected when the new one belongs to another drawn curve, and collects it.
  void drawOneLine(GLineAttrVhlr* attr, uint32_t color, double const p0[3], double const p1[3], double t0, double t1,
                   int numTransparent);
  void drawOneLine(Owner<GStoreLineVhlr> line);

  void flushAllLines();
  void flushDrawnLines();

 private:
  void flushDrawnLines(int first, int end);  // one polyline
  void drawSegmentLines(OwnerArr<GStoreLineVhlr>& lines);
  void drawChainLines(OwnerArr<GStoreLineVhlr>& lines);

  OwnerArr<GStoreLineVhlr> m_chainLines;    // drawn as polylines
  OwnerArr<GStoreLineVhlr> m_segmentLines;  // drawn one by one
  OwnerArr<GStoreLineVhlr> m_drawnLines;    // of one drawn curve, about to be joined
  GContextVhlr* const m_context;
  bool m_supportTransp = false;
  bool m_halloedGaps = false;
  bool m_coincidentLines = false;
};
