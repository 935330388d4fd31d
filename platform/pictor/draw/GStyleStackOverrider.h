// Styles that a view puts in place of an element's own.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Text.h"
#include "pictor/draw/DrawTypes.h"

class GStyleStackOverrider {
 public:
  ElementId getFillPatternId(int kind) const;  // -1: none
  void setFillPatternId(int kind, ElementId id) { m_fillPatternIds[kind] = id; }

 private:
  crs::Map<int, ElementId> m_fillPatternIds;
};
