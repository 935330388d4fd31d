// The styles that a new solid gives to its faces and edges.
#pragma once

#include "topology/faces/Face.h"

// Styles of -1 leave everything as it is.
struct SolidStyles {
  ElementId m_gStyleId, m_renderStyleId;

  void apply(Edge* edge) const { applyGStyle(*edge); }
  void apply(Face* face) const {
    applyGStyle(*face);
    if (m_renderStyleId != -1) face->setRenderStyleId(m_renderStyleId);
  }

 private:
  void applyGStyle(GNode& node) const {
    if (m_gStyleId != -1) node.setGStyleId(m_gStyleId);
  }
};
