// Texts and tags. They hide nothing; whether one is seen is decided by a single point.
#pragma once

#include "VHLR/quadtree/faces/FaceVHLR.h"
#include "pictor/draw/GGTag.h"
#include "pictor/draw/GText.h"

class TextFaceVHLR : public FaceVHLR {
 public:
  GText* m_text;  // not owned, never null until it is discarded

  TextFaceVHLR(GInstanceVHLR* instance, int index, GText* text);
  TextFaceVHLR(TextFaceVHLR const& o);
  ~TextFaceVHLR() override;

  int getTypeCode() const override { return TYPE_TEXT; }
  GNode* getGNode() const override { return m_text; }
  Owner<FaceVHLR> clone() const override;
  void discard() override { m_text = nullptr; }
  void addViewPointsToOutline(Outline& out) const override;
  void addProjectedPointsToOutline(Outline& out) const override;
  bool isBackFacing(bool perspective, bool planarOnly, bool ignoreNodeFlags) const override;
  bool getInteriorPoint(double viewPnt[3]) const override;
};

class GTagFaceVHLR : public FaceVHLR {
 public:
  GGTag* m_tag;  // not owned, never null until it is discarded

  GTagFaceVHLR(GInstanceVHLR* instance, int index, GGTag* tag);
  GTagFaceVHLR(GTagFaceVHLR const& o);
  ~GTagFaceVHLR() override;

  int getTypeCode() const override { return TYPE_TAG; }
  GNode* getGNode() const override { return m_tag; }
  Owner<FaceVHLR> clone() const override;
  void discard() override { m_tag = nullptr; }
  void addViewPointsToOutline(Outline& out) const override;
  void addProjectedPointsToOutline(Outline& out) const override;
  bool getInteriorPoint(double viewPnt[3]) const override;
};
