// The receiver of render nodes.
#pragma once

#include <array>
#include <memory>

#include "pictor/draw/GContextInfos.h"
#include "pictor/draw/GOutput.h"

// The order of the virtual operations is fixed. Here they are neutral: they answer 0, null or a default node.
class GRenderOutput {
 public:
  virtual ~GRenderOutput();
  virtual GRenderResults drawRenderNode(GRenderNode const& node);  // calls the handler of the node's kind

  // Attributes hold until the next of their kind.
  virtual GRenderResults drawColorNode(GColorRenderNode const& node);
  virtual GRenderResults drawLineWidthNode(GLineWidthRenderNode const& node);
  virtual GRenderResults drawLinePatternNode(GLinePatternRenderNode const& node);
  virtual GRenderResults drawCommAttrNode(GCommAttrRenderNode const& node);
  virtual GRenderResults drawMaterialNode(GMaterialRenderNode const& node);
  virtual GRenderResults drawMatrixNode(GMatrixRenderNode const& node);
  virtual GRenderResults drawClippingNode(GClippingRenderNode const& node);
  virtual GRenderResults drawZBufferAttrNode(GZBufferAttrRenderNode const& node);  // keeps the node
  virtual GRenderResults drawStyleNode(GStyleRenderNode const& node);

  virtual GRenderResults drawCanvasNodeBegin(GCanvasRenderNode const& node);
  virtual GRenderResults drawCanvasNodeEnd(GCanvasRenderNode const& node);
  virtual GRenderResults drawViewportPassNodeBegin(GViewportPassRenderNode const& node);
  virtual GRenderResults drawViewportPassNodeEnd(GViewportPassRenderNode const& node);
  virtual GRenderResults drawViewportNodeBegin(GViewportRenderNode const& node);
  virtual GRenderResults drawViewportNodeEnd(GViewportRenderNode const& node);
  virtual GRenderResults drawElementNodeBegin(GElementRenderNode const& node);
  virtual GRenderResults drawElementNodeEnd(GElementRenderNode const& node);
  virtual GRenderResults drawGroupNodeBegin(GGroupRenderNode const& node);
  virtual GRenderResults drawGroupNodeEnd(GGroupRenderNode const& node);

  virtual GColorRenderNode const& getColorNode() const;
  virtual GLineWidthRenderNode const& getLineWidthNode() const;
  virtual GLinePatternRenderNode const& getLinePatternNode() const;
  virtual GCommAttrRenderNode const& getCommAttrNode() const;
  virtual GMaterialRenderNode const& getMaterialNode() const;
  virtual GClippingRenderNode const& getClippingNode() const;
  virtual GZBufferAttrRenderNode const& getZBufferAttrNode() const;  // the node that was kept
  virtual GStyleRenderNode const& getStyleNode() const;

  virtual GOutput* output();
  virtual GOutput* solidOutput();

  virtual GRenderResults drawVisiNode(GVisiRenderNode const& node);
  virtual GRenderResults drawGeomNode(GGeomRenderNode const& node);
  virtual GRenderResults drawTextNode(GTextRenderNode const& node);
  virtual GRenderResults drawRichTextNode(GRichTextRenderNode const& node);
  virtual GRenderResults drawImageNode(GImageRenderNode const& node);
  virtual GRenderResults drawImposterNode(GImposterRenderNode const& node);
  virtual GRenderResults drawDirectContext3DNode(GDirectContext3DRenderNode const& node);
  virtual GRenderResults drawCustomGeomNode(GCustomGeomRenderNode const& node);
  virtual GRenderResults drawCustomAttrNode(GCustomAttrRenderNode const& node);
  virtual uint32_t getAuxOperations() const;

 private:
  GZBufferAttrRenderNode m_zBufferAttrNode;
};

// What the nodes of one kind draw: they call the output of the context that they are given. Never null; a kind without
// geometry draws nothing.
using GDrawDataFn = void (*)(GRenderNode const& node, GRenderOutput* context);
extern std::array<GDrawDataFn, RK_COUNT> const g_GRenderNode_getDrawData;  // by kind
