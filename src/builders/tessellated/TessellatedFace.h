// Planar polygons as the caller gives them.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/Objects.h"

// One face: an outer loop, then holes. Nothing is checked here. Whoever takes the loops leaves the giver without any.
class TessellatedFace : public AObject, public ReferenceableClass {
  A_RUNTIME(TessellatedFace, AObject)

  TessellatedFace() = default;
  TessellatedFace(Arr<Arr<XYZ>>& loops, ElementId materialId);
  TessellatedFace(Arr<XYZ>& loop, ElementId materialId);

  void dump(ADumpContext& context) const override;

  Arr<Arr<XYZ>> getBoundaryLoops() const;
  Arr<Arr<XYZ>> const& getBouVertices() const { return m_loops; }
  Arr<Arr<XYZ>>& getBouVerticesFW() { return m_loops; }
  void swapBoundary(Arr<Arr<XYZ>>& loops) { m_loops.swap(loops); }

  ElementId getMaterialId() const { return m_materialId; }
  void setMaterialId(ElementId id) { m_materialId = id; }

 private:
  void constructor_(Arr<Arr<XYZ>>& loops, ElementId materialId);
  void constructor_(Arr<XYZ>& loop, ElementId materialId);
  Arr<Arr<XYZ>> getBoundaryLoops_() const { return m_loops; }

  Arr<Arr<XYZ>> m_loops;
  ElementId m_materialId;
};
