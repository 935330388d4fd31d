// A device that writes down what it is given.
#pragma once

#include "pictor/draw/GContext.h"
#include "pictor/draw/GContextInfoGdi.h"

// Acts as a device without a host context and keeps a log instead of producing a picture. Draw
// calls and the output both end in add, which stamps each entry with the current element and
// attributes; callers then read the log, count entries by type or ask for the line segments.
// Entries are in drawing order, so an attribute affects just those logged after it.
class GRecordingContext : public GContext {
 public:
  enum EntryType : int {
    LINE = 1,
    POLYLINE,
    FILLED_POLYLINE,
    REGION,
    POINT,
    MESH,
    GEOMETRY,  // a node; its header tells trimmed ones, which have their line or loops in pnts
    TEXT,
    IMAGE,
    ELEMENT_BEGIN,
    ELEMENT_END,
    ATTRIBUTE
  };
  struct Entry {
    int type = 0;
    ElementId element;
    uint32_t color = 0;
    float width = 0;
    int32_t pattern = -1;
    // Not owned: the log does not keep the node alive, so follow this only while the node tree
    // exists.
    GNode const* source = nullptr;
    uint32_t header = 0;
    double params[2] = {0, 0};
    // Depends on the entry: the counts as given for a REGION, the number of facets for a whole
    // mesh, the loops of a trimmed mesh or face. Empty otherwise.
    Arr<int> counts;
    Arr<double[3]> pnts;  // in model coordinates
  };

  GRecordingContext();
  ~GRecordingContext() override;

  Arr<Entry> const& log() const { return m_log; }
  // Empties the log alone. Attributes and the current element stay in force for what is drawn
  // next.
  void clear() { m_log.clear(); }
  void getVisibleLines(Arr<double[6]>& out) const;  // segment by segment, with what is left of trimmed nodes
  int count(int type) const;

  GRenderResults drawColorNode(GColorRenderNode const& node) override;
  GRenderResults drawLineWidthNode(GLineWidthRenderNode const& node) override;
  GRenderResults drawLinePatternNode(GLinePatternRenderNode const& node) override;
  GRenderResults drawCommAttrNode(GCommAttrRenderNode const& node) override;
  GRenderResults drawMaterialNode(GMaterialRenderNode const& node) override;
  GRenderResults drawClippingNode(GClippingRenderNode const& node) override;
  GRenderResults drawStyleNode(GStyleRenderNode const& node) override;
  GRenderResults drawElementNodeBegin(GElementRenderNode const& node) override;
  GRenderResults drawElementNodeEnd(GElementRenderNode const& node) override;
  GColorRenderNode const& getColorNode() const override { return m_attributes.colorNode(); }
  GLineWidthRenderNode const& getLineWidthNode() const override { return m_attributes.lineWidthNode(); }
  GLinePatternRenderNode const& getLinePatternNode() const override { return m_attributes.linePatternNode(); }
  GCommAttrRenderNode const& getCommAttrNode() const override { return m_attributes.commAttrNode(); }
  GMaterialRenderNode const& getMaterialNode() const override { return m_attributes.materialNode(); }
  GClippingRenderNode const& getClippingNode() const override { return m_attributes.clippingNode(); }
  GStyleRenderNode const& getStyleNode() const override { return m_attributes.styleNode(); }
  GOutput* output() override { return m_output.get(); }
  // The same recorder as output(), so the log does not tell which of the two was used.
  GOutput* solidOutput() override { return m_output.get(); }
  GRenderResults drawGeomNode(GGeomRenderNode const& node) override;
  GRenderResults drawTextNode(GTextRenderNode const& node) override;
  GRenderResults drawRichTextNode(GRichTextRenderNode const& node) override;
  GRenderResults drawImageNode(GImageRenderNode const& node) override;

 private:
  class Recorder;

  Entry& add(int type, uint32_t header = 0);  // with the attributes that are in force
  template <class Node>
  GRenderResults keep(Node& attribute, Node const& node) {
    // Stored before logging, because add reads the attributes: the entry for a new colour already
    // shows that colour.
    attribute = node;
    add(ATTRIBUTE, node.header);
    return GRenderOk;
  }

  Arr<Entry> m_log;
  GContextInfoGdi m_attributes;
  // The default id outside an element's begin and end.
  ElementId m_element;
};
