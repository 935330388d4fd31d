// Where the hidden-line engine sends what is visible. All calls come on the drawing thread.
#pragma once

#include <cstdint>

#include "basalt/Containers.h"
#include "basalt/Text.h"
#include "pictor/draw/DrawTypes.h"

class GLineVhlr;
class GPolygonVhlr;

class GOutputVhlr {
 public:
  virtual ~GOutputVhlr() = default;
  virtual void preDrawViewportPass(SiftLayer layer) = 0;
  virtual void postDrawViewportPass(SiftLayer layer) = 0;
  virtual void preDrawViewport(SiftLayer layer, bool supportTransp, bool coincidentLines, bool halloedGaps) = 0;
  virtual void postDrawViewport() = 0;
  virtual void addLine(GLineVhlr* line) = 0;  // takes the line
  // The visible pieces of one line; they stay with the caller, but may be turned round.
  virtual void flushLines(OwnerArr<GLineVhlr>& pieces) = 0;
  virtual void addPolygon(GPolygonVhlr* polygon) = 0;  // takes the polygon
  virtual void flushPolygons(ElementId element) = 0;   // -1: all
  virtual uint32_t getBkColor() const = 0;
};
