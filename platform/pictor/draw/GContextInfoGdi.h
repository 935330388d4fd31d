// The attributes that are in force.
#pragma once

#include "pictor/draw/RenderNodes.h"

// Keeps one render node per attribute kind by value. The non-const accessors return references
// into the object, so assigning through one replaces what is in force, while a const object can
// only be read. The last assignment simply stands: there is no stack, and a caller that needs an
// earlier value again must have copied it. GRecordingContext writes here when an attribute node
// arrives and reads back when it logs an entry.
class GContextInfoGdi {
 public:
  GColorRenderNode& colorNode() { return m_colorNode; }
  GColorRenderNode const& colorNode() const { return m_colorNode; }
  GLineWidthRenderNode& lineWidthNode() { return m_lineWidthNode; }
  GLineWidthRenderNode const& lineWidthNode() const { return m_lineWidthNode; }
  GLinePatternRenderNode& linePatternNode() { return m_linePatternNode; }
  GLinePatternRenderNode const& linePatternNode() const { return m_linePatternNode; }
  GCommAttrRenderNode& commAttrNode() { return m_commAttrNode; }
  GCommAttrRenderNode const& commAttrNode() const { return m_commAttrNode; }
  GMaterialRenderNode& materialNode() { return m_materialNode; }
  GMaterialRenderNode const& materialNode() const { return m_materialNode; }
  GClippingRenderNode& clippingNode() { return m_clippingNode; }
  GClippingRenderNode const& clippingNode() const { return m_clippingNode; }
  GStyleRenderNode& styleNode() { return m_styleNode; }
  GStyleRenderNode const& styleNode() const { return m_styleNode; }

 private:
  GColorRenderNode m_colorNode;
  GLineWidthRenderNode m_lineWidthNode;
  GLinePatternRenderNode m_linePatternNode;
  GCommAttrRenderNode m_commAttrNode;
  GMaterialRenderNode m_materialNode;
  GClippingRenderNode m_clippingNode;
  GStyleRenderNode m_styleNode;
};
