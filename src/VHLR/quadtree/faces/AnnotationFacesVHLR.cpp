/*
 * Lets texts and tags take part as faces. Each object borrows its node, which the constructors
 * require and copies share. The point that decides visibility comes from the node and is then
 * moved into the view.
 */
#include "VHLR/quadtree/faces/AnnotationFacesVHLR.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

TextFaceVHLR::TextFaceVHLR(GInstanceVHLR* instance, int index, GText* text) : FaceVHLR(instance, index), m_text(text) {
  A_REQUIRE(text);
}
TextFaceVHLR::TextFaceVHLR(TextFaceVHLR const& o) : FaceVHLR(o), m_text(o.m_text) { A_REQUIRE(m_text); }
TextFaceVHLR::~TextFaceVHLR() = default;
Owner<FaceVHLR> TextFaceVHLR::clone() const { return Owner<FaceVHLR>(new TextFaceVHLR(*this)); }

// Text seen obliquely counts as turned away, text seen from behind doesn't.
bool TextFaceVHLR::isBackFacing(bool perspective, bool, bool) const {
  // In perspective the answer is a report and false, so the text isn't taken as turned away.
  if (perspective) return A_FAIL(false, 8, "Text is in perpespective mode.");
  XYZ xAxis, yAxis, normal;
  m_text->getOrient(xAxis, yAxis);
  vecCross(xAxis, yAxis, normal);
  getViewTrf().transformVector(normal);
  // Opposite directions are parallel too: a normal of (0, 0, -1) gives false, one of (1, 0, 1)
  // gives true.
  return !vecsAreParallel(normal, vecGetBasis(2));
}

bool TextFaceVHLR::getInteriorPoint(double viewPnt[3]) const {
  m_text->getCenterPoint(viewPnt);
  getViewTrf().transformPoint(viewPnt);
  return true;
}

GTagFaceVHLR::GTagFaceVHLR(GInstanceVHLR* instance, int index, GGTag* tag) : FaceVHLR(instance, index), m_tag(tag) {
  A_REQUIRE(tag);
}
GTagFaceVHLR::GTagFaceVHLR(GTagFaceVHLR const& o) : FaceVHLR(o), m_tag(o.m_tag) { A_REQUIRE(m_tag); }
GTagFaceVHLR::~GTagFaceVHLR() = default;
Owner<FaceVHLR> GTagFaceVHLR::clone() const { return Owner<FaceVHLR>(new GTagFaceVHLR(*this)); }

bool GTagFaceVHLR::getInteriorPoint(double viewPnt[3]) const {
  m_tag->getAnchor(viewPnt);
  getViewTrf().transformPoint(viewPnt);
  return true;
}
