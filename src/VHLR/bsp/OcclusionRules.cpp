#include "VHLR/bsp/OcclusionRules.h"

#include "VHLR/bsp/FacesVhlr.h"
#include "VHLR/bsp/GLineVhlr.h"
#include "VHLR/bsp/GPointVhlr.h"
#include "VHLR/bsp/GPolygonVhlr.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/GContextInfos.h"
#include "pictor/draw/GDrawProvider.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlrUtil";

namespace {

constexpr uint32_t DETAIL = SiftDetailForeground | SiftDetailBackground;
constexpr uint32_t MODEL = SiftModelDefault | SiftModelDefaultAux;

bool isIn(GElementAttrVhlr const& attr, uint32_t layers) { return (attr.m_siftFlags & layers) != 0; }
bool isAny(GElementAttrVhlr const& attr, uint32_t flags) { return (attr.m_flags & flags) != 0; }

int hideIf(bool hides) { return hides ? OCCLUSION_IN_FRONT : OCCLUSION_NONE; }

// What the provider is asked about; null without an element.
DBView const* getView(GElementAttrVhlr const& attr) {
  return attr.m_elementInfo ? attr.m_elementInfo->dbView : nullptr;
}
GRepHolder getRep(GElementAttrVhlr const& attr) {
  return GRepHolder(attr.m_elementInfo ? attr.m_elementInfo->gRep : nullptr);
}

int classifyInOneLayer(OccludedItem const& item, OccludingFace const& face) {
  GElementAttrVhlr const &a = item.m_elementAttr, &b = face.m_elementAttr;
  if (face.m_isMarked) return item.m_isMarked ? OCCLUSION_BY_DEPTH : OCCLUSION_IN_FRONT;
  if (item.m_isMarked) return OCCLUSION_NONE;
  if (item.m_style == -1 && isIn(a, DETAIL)) return hideIf(face.m_entityNumber > item.m_entityNumber);
  GDrawProvider const* const provider = a.m_viewportAttr->m_drawProvider.get();
  bool const isVetoed = provider && provider->isHidingVetoed(getView(b), getRep(b), getView(a), getRep(a));
  return isVetoed ? OCCLUSION_NONE : OCCLUSION_BY_DEPTH;
}

int classifyAcrossLayers(OccludedItem const& item, OccludingFace const& face) {
  GElementAttrVhlr const &a = item.m_elementAttr, &b = face.m_elementAttr;
  if (isIn(a, SiftModelDefault)) return hideIf(isIn(b, SiftModelDefaultAux | SiftDetailForeground));
  if (isIn(a, SiftModelDefaultAux)) return hideIf(isIn(b, SiftDetailForeground));
  if (isIn(a, SiftDetailForeground)) {
    if (!isAny(a, GElementAttrVhlr::EF_IN_FRONT)) return OCCLUSION_NONE;
    if (face.m_hasFaceStyle) return OCCLUSION_IN_FRONT;
    return hideIf(isAny(a, GElementAttrVhlr::EF_SPECIAL) && !isAny(b, GElementAttrVhlr::EF_FLAGGED));
  }
  if (isIn(a, SiftUnderlay)) {
    return hideIf(isIn(b, SiftDetailForeground) || (face.m_hasFaceStyle && isIn(b, MODEL)));
  }
  if (isIn(a, SiftRetouched)) return hideIf(isIn(b, SiftDetailForeground));
  return OCCLUSION_BY_DEPTH;
}

// The host may let styled lines show through what hides them.
bool isExcludedFromHiding(GElementAttrVhlr const& face, GLineAttrVhlr const& line) {
  GDrawProvider const* const provider = line.getViewportAttr().m_drawProvider.get();
  if (!provider) return A_FAIL(false, 8, "Invalid draw provider.");
  GElementAttrVhlr const& hidden = *line.m_elementAttr;
  return !provider->isPairExcluded(getView(face), getRep(face), &face.m_styleOverrides, getView(hidden), getRep(hidden),
                                   &hidden.m_styleOverrides);
}

// Of a line that is drawn in a hidden style; `code` is what the layers say.
int classifyStyledLine(GLineAttrVhlr const& line, GPolymeshAttrVhlr const& face, int code) {
  GElementAttrVhlr const &a = *line.m_elementAttr, &b = *face.m_elementAttr;
  GDrawProvider const* const provider = line.getViewportAttr().m_drawProvider.get();
  if (!(provider && provider->hidesOwnStyledLines()) && haveSameElement(a, b))
    return line.m_style < 2 ? code : OCCLUSION_NONE;
  if (isAny(b, GElementAttrVhlr::EF_SHOWS_HIDDEN) && isExcludedFromHiding(b, line)) return OCCLUSION_NONE;
  if (line.m_style == 0 && isIn(a, DETAIL)) return OCCLUSION_IN_FRONT;
  if (code != OCCLUSION_IN_FRONT) return code;

  bool const hasFaceStyle = (face.m_flags & GPolymeshAttrVhlr::PF_FACE_STYLE) != 0;
  if (isIn(a, SiftUnderlay) && hasFaceStyle && isIn(b, MODEL) && !face.m_isCutFace) return OCCLUSION_NONE;
  if (isAny(b, GElementAttrVhlr::EF_IN_FRONT) || isIn(b, SiftUnderlay)) return OCCLUSION_NONE;
  return hideIf(!isAny(a, GElementAttrVhlr::EF_IN_FRONT) || isIn(b, SiftDetailForeground));
}

OccludingFace makeOccludingFace(GPolymeshAttrVhlr const& face) {
  GElementAttrVhlr const& attr = *face.m_elementAttr;
  return {attr, face.m_entityNumber, isAny(attr, GElementAttrVhlr::EF_MARKED),
          (face.m_flags & GPolymeshAttrVhlr::PF_FACE_STYLE) != 0};
}

}

int classifyElementAttrs(OccludedItem const& item, OccludingFace const& face) {
  GElementAttrVhlr const &a = item.m_elementAttr, &b = face.m_elementAttr;
  if (isAny(b, GElementAttrVhlr::EF_CROP_MASK)) return OCCLUSION_IN_FRONT;
  if (isIn(a, SiftDetailBackground) != isIn(b, SiftDetailBackground)) return hideIf(isIn(a, SiftDetailBackground));
  if (isAny(a, GElementAttrVhlr::EF_TAG)) return hideIf(isIn(b, SiftDetailForeground));
  bool const layersAgree = ((a.m_siftFlags ^ b.m_siftFlags) & LAYER_MASK) == 0;
  return layersAgree ? classifyInOneLayer(item, face) : classifyAcrossLayers(item, face);
}

int classifyLineAttr(GLineAttrVhlr const& line, GPolymeshAttrVhlr const& face) {
  if (line.m_faceId != 0 && line.m_faceId == face.m_faceId) return OCCLUSION_NONE;
  bool const isMarked =
      (line.m_flags & GLineAttrVhlr::LF_EXCLUDED) != 0 || isAny(*line.m_elementAttr, GElementAttrVhlr::EF_MARKED);
  int const code =
      classifyElementAttrs({*line.m_elementAttr, line.m_entityNumber, isMarked, line.m_style}, makeOccludingFace(face));
  return !line.isStyled() || code == OCCLUSION_NONE ? code : classifyStyledLine(line, face, code);
}

int classifyPolygonAttr(GPolymeshAttrVhlr const& fragment, GPolymeshAttrVhlr const& face) {
  GElementAttrVhlr const &a = *fragment.m_elementAttr, &b = *face.m_elementAttr;
  if (a.m_siftFlags == 0) return OCCLUSION_IN_FRONT;
  int const code = classifyElementAttrs(
      {a, fragment.m_entityNumber, isAny(a, GElementAttrVhlr::EF_MARKED), /*m_style=*/-1}, makeOccludingFace(face));
  if (code != OCCLUSION_IN_FRONT) return code;
  if (!isAny(b, GElementAttrVhlr::EF_IN_FRONT) || isAny(a, GElementAttrVhlr::EF_IN_FRONT)) return OCCLUSION_IN_FRONT;
  if (fragment.m_flags & GPolymeshAttrVhlr::PF_FACE_STYLE) return OCCLUSION_NONE;
  if (fragment.m_flags & GPolymeshAttrVhlr::PF_IMAGE) return OCCLUSION_IN_FRONT;
  return hideIf(!isAny(b, GElementAttrVhlr::EF_SPECIAL) || isAny(a, GElementAttrVhlr::EF_FLAGGED));
}

int classifyLineDepth(GLineVhlr const& line, GBspTreeObjVhlr const& face, double minZ, double maxZ, bool sameElement) {
  int const code = classifyLineAttr(*line.m_attr, *face.getAttr());
  if (code != OCCLUSION_BY_DEPTH || line.m_isPerspective) return code;
  if (!sameElement && face.getMaxZ() < minZ) return OCCLUSION_NONE;
  return maxZ < face.getMinZ() ? OCCLUSION_IN_FRONT : code;
}

// Behind the item whatever the view, and in front of it where depths are comparable across the page.
static int classifyByDepth(int code, bool isPerspective, GBspTreeObjVhlr const& face, double minZ, double maxZ) {
  if (code != OCCLUSION_BY_DEPTH) return code;
  if (face.getMaxZ() < minZ) return OCCLUSION_NONE;
  return !isPerspective && maxZ < face.getMinZ() ? OCCLUSION_IN_FRONT : code;
}

int classifyPointDepth(GPointVhlr const& point, GBspTreeObjVhlr const& face, double minZ, double maxZ) {
  return classifyByDepth(classifyLineAttr(*point.m_attr, *face.getAttr()), point.m_isPerspective, face, minZ, maxZ);
}

int classifyPolygonDepth(GPolygonVhlr const& fragment, GBspTreeObjVhlr const& face, double minZ, double maxZ) {
  GPolymeshAttrVhlr const &a = *fragment.getAttr(), &b = *face.getAttr();
  if (isAny(*b.m_elementAttr, GElementAttrVhlr::EF_CROP_MASK)) return OCCLUSION_IN_FRONT;
  if (isIn(*b.m_elementAttr, SiftUnderlay) && !isIn(*a.m_elementAttr, SiftUnderlay)) return OCCLUSION_NONE;
  return classifyByDepth(classifyPolygonAttr(a, b), fragment.isPerspective(), face, minZ, maxZ);
}

bool resolveCoincidentEdge(GLineVhlr* line, GBspTreeObjVhlr const& face, int side) {
  GPolymeshAttrVhlr const& faceAttr = *face.getAttr();
  if (side != 0) (side < 0 ? line->m_negativeSide : line->m_positiveSide) = {true, faceAttr.m_color};

  GLineAttrVhlr const& attr = *line->m_attr;
  GViewportAttrVhlr const& viewport = attr.getViewportAttr();
  if (attr.isStyled()) {
    GElementAttrVhlr const& faceElement = *faceAttr.m_elementAttr;
    if (attr.m_style == 1 || !haveSameElement(faceElement, *attr.m_elementAttr)) return true;
    GDrawProvider const* const provider = viewport.m_drawProvider.get();
    return provider && provider->hidesStyledLinesOnEdges(faceElement.m_elementInfo.get(),
                                                         ElementId(attr.m_elementAttr->getElementId()));
  }
  // The edge beside an outline of its own element isn't always drawn: the seam of a column is hidden.
  bool const isOwnOutline =
      attr.getLineType() == VhlrLineSilhouette && haveSameElement(*faceAttr.m_elementAttr, *attr.m_elementAttr);
  if (viewport.m_hidesCoincidentLines && !isOwnOutline) return true;
  return !viewport.m_exportsLines && line->m_negativeSide.m_isMet && line->m_positiveSide.m_isMet;
}
