// A planar polygon as the factory keeps it.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/Text.h"

class ADumpContext;

class TessFaceDesc {
 public:
  // How far the face proved usable.
  enum TestFaceStatus : int {
    GoodSoFar = 0,
    Skipped,       // nothing to build
    MeshUnusable,  // can't even be meshed
    GeomUnusable,  // good for a mesh only
  };
  static AString const TestFaceStatusNames[4];

  Arr<Arr<XYZ>> const& getBoundary() const { return m_boundary; }
  Arr<Arr<XYZ>>& getBoundaryFW() { return m_boundary; }
  ElementId getMaterialId() const { return m_materialId; }
  void setMaterialId(ElementId id) { m_materialId = id; }
  TestFaceStatus getStatus() const { return m_status; }
  void setStatus(TestFaceStatus status) { m_status = status; }

 private:
  Arr<Arr<XYZ>> m_boundary;  // the outer loop first
  ElementId m_materialId;
  TestFaceStatus m_status = GoodSoFar;
};

// Three points a line, and a line break.
void dumpLoopPoints(ADumpContext& context, Arr<XYZ> const& loop);
