// The attributes of bent faces, with their hatching.
#pragma once

#include "pictor/nodes/GNodeAttributeCopier.h"

class FillPatternTableInterface;
class GeometryBender;

// Copies attributes, and bends the place and the direction of a face's hatching along with the face. The bender and the
// table must outlive this. Only hatched faces need a table.
class GNodeAttributeSurfacePatternBender : public GNodeAttributeCopier {
 public:
  GNodeAttributeSurfacePatternBender(GeometryBender const& bender, FillPatternTableInterface const* fillPatternTable)
      : m_pBender(&bender), m_pFillPatternTableInterface(fillPatternTable) {}

  Err setFaceAttributes(GFace* bentFace, GFace const* srcFace) const override;

 private:
  GeometryBender const* m_pBender;
  FillPatternTableInterface const* m_pFillPatternTableInterface;
};
