/*
 * Pins the rules that decide whether a face hides an item before their shapes are compared. The
 * answers are 101 when the rule leaves it open, 102 when the face hides the item and 103 when it
 * can't. Layers and flags are asked for elements, lines and fragments, then depth ranges that are
 * apart, and at last the lines that lie on edges, where the answer is a plain yes or no. Most
 * tests are tables in which neighbouring cases differ in little, so that a failure points at one
 * rule.
 */
#include "VHLR/bsp/OcclusionRules.h"

#include <gtest/gtest.h>

#include "VHLR/bsp/GLineVhlr.h"
#include "VHLR/bsp/GPointVhlr.h"
#include "VHLR/bsp/GPolygonVhlr.h"
#include "VHLR/bsp/SampleDrawing.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/GDrawProvider.h"

namespace {

using Element = GElementAttrVhlr;
using Polymesh = GPolymeshAttrVhlr;

constexpr uint32_t MODEL = SiftModelDefault, AUX = SiftModelDefaultAux, FRONT = SiftDetailForeground,
                   BACK = SiftDetailBackground, UNDERLAY = SiftUnderlay, RETOUCHED = SiftRetouched;

// Stands in for the host, which can overrule the built-in rules. Each answer is a fixed flag that
// starts as false, so a case changes just the answer it is about.
struct Provider : GDrawProvider {
  bool m_vetoes = false, m_hidesOwn = false, m_excludes = false, m_hidesOnEdges = false;

  // A veto ends the question for the pair: the face can't hide the item, whatever their layers
  // are.
  bool isHidingVetoed(DBView const*, GRepHolder const&, DBView const*, GRepHolder const&) const override {
    return m_vetoes;
  }
  bool hidesOwnStyledLines() const override { return m_hidesOwn; }
  bool isPairExcluded(DBView const*, GRepHolder const&, Overrides const*, DBView const*, GRepHolder const&,
                      Overrides const*) const override {
    return m_excludes;
  }
  bool hidesStyledLinesOnEdges(GContextElementInfo const*, ElementId) const override { return m_hidesOnEdges; }
};

TEST(OcclusionRulesTest, LayersDecideWhoMayHideWhom) {
  // One of the two partners of a pair. The same layer bits can stand on both sides, and the answer
  // changes when they are swapped: a model item gives way to an aux face, but an aux item doesn't
  // give way to a model face.
  struct Side {
    uint32_t layer;
    uint32_t flags = 0;
    // Between two details of the same layer without a style, the one with the greater number lies
    // on top: 1 gives way to 2. Equal numbers, as in the case of 2 and 2, hide nothing.
    int entity = 1;
  };
  // The cases also fix the order of the rules. A crop mask wins over the rules for tags and for
  // the background, as the first case has all three. A tag on the model isn't hidden by a model
  // face, although the same layer would otherwise leave it to the depths. Marked things are
  // compared before that too. SiftPolygonPass doesn't make a layer a different one.
  struct {
    char const* what;
    Side item;
    Side face;
    int expected;
    // A style of -1 stands for none. With any other, here 0, details of one layer are compared by
    // depth and no longer by their numbers.
    int style = -1;
    // An underlay gives way to a model or aux face that has a style, but not to a retouched one. A
    // detail needs EF_IN_FRONT besides, or EF_IN_FRONT with EF_SPECIAL and a face that isn't
    // flagged.
    bool hasFaceStyle = false;
  } const cases[] = {
      {"a crop mask hides everything", {BACK, Element::EF_TAG}, {MODEL, Element::EF_CROP_MASK}, 102},
      {"the background is behind", {BACK}, {MODEL}, 102},
      {"the background hides nothing else", {MODEL}, {BACK}, 103},
      {"tags give way to details", {MODEL, Element::EF_TAG}, {FRONT}, 102},
      {"tags give way to nothing else", {MODEL, Element::EF_TAG}, {MODEL}, 103},

      {"within a layer depth decides", {MODEL}, {MODEL | SiftPolygonPass}, 101},
      {"marked things meet", {MODEL, Element::EF_MARKED}, {MODEL, Element::EF_MARKED}, 101},
      {"marked faces hide the others", {MODEL}, {MODEL, Element::EF_MARKED}, 102},
      {"marked things are never hidden by others", {MODEL, Element::EF_MARKED}, {MODEL}, 103},
      {"later details lie on top", {FRONT, 0, 1}, {FRONT, 0, 2}, 102},
      {"earlier ones don't", {BACK, 0, 2}, {BACK, 0, 2}, 103},
      {"styled details go by depth", {FRONT, 0, 1}, {FRONT, 0, 2}, 101, 0},

      {"model, aux", {MODEL}, {AUX}, 102},
      {"model, details", {MODEL}, {FRONT}, 102},
      {"model, underlay", {MODEL}, {UNDERLAY}, 103},
      {"aux, details", {AUX}, {FRONT}, 102},
      {"aux, model", {AUX}, {MODEL}, 103},
      {"details", {FRONT}, {MODEL}, 103, -1, true},
      {"details of a class, face style", {FRONT, Element::EF_IN_FRONT}, {MODEL}, 102, -1, true},
      {"details of a class", {FRONT, Element::EF_IN_FRONT}, {MODEL}, 103},
      {"special details", {FRONT, Element::EF_IN_FRONT | Element::EF_SPECIAL}, {MODEL}, 102},
      {"special details, flagged face",
       {FRONT, Element::EF_IN_FRONT | Element::EF_SPECIAL},
       {MODEL, Element::EF_FLAGGED},
       103},
      {"underlay, details", {UNDERLAY}, {FRONT}, 102},
      {"underlay, model", {UNDERLAY}, {MODEL}, 103},
      {"underlay, model with a face style", {UNDERLAY}, {MODEL}, 102, -1, true},
      {"underlay, aux with a face style", {UNDERLAY}, {AUX}, 102, -1, true},
      {"underlay, retouched with a face style", {UNDERLAY}, {RETOUCHED}, 103, -1, true},
      {"retouched, details", {RETOUCHED}, {FRONT}, 102},
      {"retouched, model", {RETOUCHED}, {MODEL}, 103},
      {"any other layer", {0x4000}, {MODEL}, 101},
  };
  RefPtr<GViewportAttrVhlr> const viewport = makeViewportAttr();
  for (auto const& c : cases) {
    RefPtr<Element> const item = makeElementAttr(viewport.get(), -1, c.item.layer, c.item.flags);
    RefPtr<Element> const face = makeElementAttr(viewport.get(), -1, c.face.layer, c.face.flags);
    // The mark is passed beside the attributes and is not read off the test's table twice: both
    // come from the same flags, so they can't disagree.
    EXPECT_EQ(classifyElementAttrs({*item, c.item.entity, (c.item.flags & Element::EF_MARKED) != 0, c.style},
                                   {*face, c.face.entity, (c.face.flags & Element::EF_MARKED) != 0, c.hasFaceStyle}),
              c.expected)
        << c.what;
  }

  RefPtr<Provider> const provider(new Provider);
  provider->m_vetoes = true;
  RefPtr<Element> const spared = makeElementAttr(makeViewportAttr(provider.get()).get());
  // Item and face are the same element in the same layer, which would leave the answer to the
  // depths. The 103 can therefore only come from the veto.
  EXPECT_EQ(classifyElementAttrs({*spared, 1, false, -1}, {*spared, 1, false, false}), 103);
}

TEST(OcclusionRulesTest, LinesInHiddenStylesGiveWayToFewerFaces) {
  // The face belongs to element 1, so a lineElement of 1 makes the line the face's own and 2 makes
  // it a stranger's. Own lines are left to the depths in style 1 but spared in style 2, unless the
  // host wants them hidden. For strangers the rules about layers come in, and a style can turn
  // their answer round: an underlay below a styled face gets 103 here, where the elements alone
  // would give 102.
  struct {
    char const* what;
    uint32_t lineLayer, lineFlags;
    int style, lineElement;
    uint32_t faceLayer, faceFlags;
    int expected;
    uint32_t polymeshFlags = 0;
    // A cut face takes back the exception for underlays below styled faces. An excluded pair loses
    // the pardon of a face that shows what it hides, and is then left to the depths with 101.
    bool isCut = false, hidesOwn = false, excludes = false;
  } const cases[] = {
      {"an ordinary line", MODEL, 0, -1, 1, MODEL, 0, 101},
      {"what can't hide it", MODEL, 0, 0, 2, UNDERLAY, 0, 103},
      {"its own element", MODEL, 0, 1, 1, MODEL, 0, 101},
      {"its own element, further styles", MODEL, 0, 2, 1, MODEL, 0, 103},
      {"its own element, where the host wants it", MODEL, 0, 2, 1, MODEL, 0, 101, 0, false, true},
      {"a face that shows what it hides", MODEL, 0, 0, 2, MODEL, Element::EF_SHOWS_HIDDEN, 103},
      {"a pair without pardon", MODEL, 0, 0, 2, MODEL, Element::EF_SHOWS_HIDDEN, 101, 0, false, false, true},
      {"details in the first style", FRONT, 0, 0, 2, FRONT, 0, 102},
      {"details in another style", FRONT, 0, 1, 2, FRONT, 0, 101},
      {"underlay below a styled face", UNDERLAY, 0, 0, 2, MODEL, 0, 103, Polymesh::PF_FACE_STYLE},
      {"underlay below a styled cut", UNDERLAY, 0, 0, 2, MODEL, 0, 102, Polymesh::PF_FACE_STYLE, true},
      {"a face of a class", MODEL, 0, 0, 2, FRONT, Element::EF_IN_FRONT, 103},
      {"an underlay", BACK, 0, 1, 2, UNDERLAY, 0, 103},
      {"a line of a class, details", MODEL, Element::EF_IN_FRONT, 0, 2, FRONT, 0, 102},
      {"a line of a class", MODEL, Element::EF_IN_FRONT, 0, 2, AUX, 0, 103},
      {"all others", MODEL, 0, 0, 2, AUX, 0, 102},
  };
  for (auto const& c : cases) {
    RefPtr<Provider> const provider(new Provider);
    provider->m_hidesOwn = c.hidesOwn;
    provider->m_excludes = c.excludes;
    RefPtr<GViewportAttrVhlr> const viewport = makeViewportAttr(provider.get());
    RefPtr<GLineAttrVhlr> const line =
        makeLineAttr(makeElementAttr(viewport.get(), c.lineElement, c.lineLayer, c.lineFlags).get());
    line->m_style = c.style;
    RefPtr<Polymesh> const face = makePolymeshAttr(makeElementAttr(viewport.get(), 1, c.faceLayer, c.faceFlags).get());
    face->m_flags = c.polymeshFlags;
    face->m_isCutFace = c.isCut;
    EXPECT_EQ(classifyLineAttr(*line, *face), c.expected) << c.what;
  }

  // These viewports have no provider. Whether the pair is excluded can't be asked then, so the
  // rule reports it once and leaves the line to the depths instead of sparing it.
  RefPtr<Element> const element = makeElementAttr(makeViewportAttr().get(), 1, MODEL, Element::EF_SHOWS_HIDDEN);
  RefPtr<GLineAttrVhlr> const line = makeLineAttr(makeElementAttr(makeViewportAttr().get(), 2).get());
  RefPtr<Polymesh> const face = makePolymeshAttr(element.get());
  line->m_style = 0;
  DbgReportCapture const reports;
  EXPECT_EQ(classifyLineAttr(*line, *face), 101);
  EXPECT_EQ(reports.count("Invalid draw provider."), 1);
  // Nothing else changes, so the equal ids alone turn 101 into 103.
  line->m_faceId = face->m_faceId = 7;
  EXPECT_EQ(classifyLineAttr(*line, *face), 103);  // its own face
}

TEST(OcclusionRulesTest, FragmentsGiveWayToDetailsByTheirClass) {
  // SPECIAL includes CLASS, so a special face passes the test for a class as well and the rules
  // have to look at the narrower flag too.
  constexpr uint32_t CLASS = Element::EF_IN_FRONT, SPECIAL = CLASS | Element::EF_SPECIAL;
  // A detail normally hides a model fragment. A face of a class still does, unless the fragment
  // has a face style. A special one doesn't, unless the fragment is an image, is flagged or is of
  // a class itself. A fragment without a layer is hidden at once.
  struct {
    uint32_t layer, flags, polymeshFlags;
    uint32_t faceLayer, faceFlags;
    int expected;
  } const cases[] = {
      {0, 0, 0, MODEL, 0, 102},
      {MODEL, 0, 0, MODEL, 0, 101},
      {MODEL, 0, 0, UNDERLAY, 0, 103},
      {MODEL, 0, 0, FRONT, 0, 102},
      {MODEL, CLASS, 0, FRONT, SPECIAL, 102},
      {MODEL, 0, Polymesh::PF_FACE_STYLE, FRONT, CLASS, 103},
      {MODEL, 0, Polymesh::PF_IMAGE, FRONT, SPECIAL, 102},
      {MODEL, 0, 0, FRONT, CLASS, 102},
      {MODEL, 0, 0, FRONT, SPECIAL, 103},
      {MODEL, Element::EF_FLAGGED, 0, FRONT, SPECIAL, 102},
  };
  RefPtr<GViewportAttrVhlr> const viewport = makeViewportAttr();
  for (auto const& c : cases) {
    RefPtr<Polymesh> const fragment = makePolymeshAttr(makeElementAttr(viewport.get(), 1, c.layer, c.flags).get());
    fragment->m_flags = c.polymeshFlags;
    RefPtr<Polymesh> const face = makePolymeshAttr(makeElementAttr(viewport.get(), 2, c.faceLayer, c.faceFlags).get());
    EXPECT_EQ(classifyPolygonAttr(*fragment, *face), c.expected) << &c - cases;
  }
}

// A face between the depths 4 and 6, and items that are above it, below it or level with it.
TEST(OcclusionRulesTest, DepthsThatAreApartDecide) {
  for (bool const isPerspective : {false, true}) {
    RefPtr<GViewportAttrVhlr> const viewport = makeViewportAttr();
    viewport->m_isPerspective = isPerspective;
    RefPtr<Element> const element = makeElementAttr(viewport.get());
    RefPtr<Polymesh> const attr = makePolymeshAttr(element.get());
    RefPtr<GLineAttrVhlr> const lineAttr = makeLineAttr(element.get());
    Owner<GConvexVhlr> const face = makeConvex(attr.get(), {{0, 0, 4}, {10, 0, 4}, {10, 10, 6}});
    // The items themselves lie at z = 0, below the face. The rules go by the depths that are
    // passed in, or the ranges from 7 upward couldn't give 103.
    GLineVhlr const line(lineAttr.get(), XYZ(), XYZ(9, 9, 0), 0, 1);
    GPointVhlr const point(lineAttr.get(), XYZ());
    Arr<double[3]> corners;
    corners.append(XYZ());
    GPolygonVhlr const fragment(0, corners, {}, *face, isPerspective);

    // In perspective a smaller z doesn't prove that an item is behind the face, so what would be
    // 102 stays open. Points and fragments above the face are still settled there, but lines are
    // not.
    int const below = isPerspective ? 101 : 102;
    EXPECT_EQ(classifyLineDepth(line, *face, 7, 8, false), isPerspective ? 101 : 103);
    // With the last argument true a line above the face is left open even in parallel projection,
    // while one below it is still hidden.
    EXPECT_EQ(classifyLineDepth(line, *face, 7, 8, true), 101);
    EXPECT_EQ(classifyLineDepth(line, *face, 2, 3, true), below);
    EXPECT_EQ(classifyLineDepth(line, *face, 2, 5, false), 101);
    EXPECT_EQ(classifyPointDepth(point, *face, 7, 7), 103);
    EXPECT_EQ(classifyPointDepth(point, *face, 3, 3), below);
    EXPECT_EQ(classifyPolygonDepth(fragment, *face, 7, 8), 103);
    EXPECT_EQ(classifyPolygonDepth(fragment, *face, 2, 3), below);
    // The ranges share the depth 6, and touching isn't being apart.
    EXPECT_EQ(classifyPolygonDepth(fragment, *face, 6, 8), 101);
  }
}

TEST(OcclusionRulesTest, LinesOnEdgesAreHiddenByTheRulesOfTheirStyle) {
  // Without a style it is the viewport that decides: it hides coincident lines at once, or
  // otherwise as soon as there are faces on both sides, or not even then when it exports lines.
  // Style 1 hides at once. Style 0 hides for strangers, but spares lines of the face's own element
  // unless the host says otherwise. A silhouette of the face's own element needs faces on both
  // sides even where coincident lines are hidden.
  struct {
    int style, lineElement;
    bool hidesCoincident, exportsLines, hidesOnEdges;
    bool onNegativeSide, onBothSides;  // the answers for one face, and then for one on the other side
    GLineTypeVhlr type = VhlrLineEdge;
  } const cases[] = {
      {-1, 1, true, false, false, true, true},
      {-1, 1, false, false, false, false, true},
      {-1, 1, false, true, false, false, false},
      {1, 1, false, false, false, true, true},
      {0, 2, false, false, false, true, true},
      {0, 1, false, false, false, false, false},
      {0, 1, false, false, true, true, true},
      {-1, 1, true, false, false, false, true, VhlrLineSilhouette},
      {-1, 2, true, false, false, true, true, VhlrLineSilhouette},
  };
  for (auto const& c : cases) {
    RefPtr<Provider> const provider(new Provider);
    provider->m_hidesOnEdges = c.hidesOnEdges;
    RefPtr<GViewportAttrVhlr> const viewport = makeViewportAttr(provider.get());
    viewport->m_hidesCoincidentLines = c.hidesCoincident;
    viewport->m_exportsLines = c.exportsLines;
    RefPtr<GLineAttrVhlr> const attr = makeLineAttr(makeElementAttr(viewport.get(), c.lineElement).get());
    attr->m_style = c.style;
    // The type of the line is kept in the flags of its attributes, so it has to be set before the
    // line is asked about.
    attr->m_flags = c.type;
    RefPtr<Polymesh> const faceAttr = makePolymeshAttr(makeElementAttr(viewport.get(), 1).get(), 0x80123456);
    Owner<GQuadVhlr> const face = makeRectangle(faceAttr.get(), {0, 0}, {9, 9}, 0);
    GLineVhlr line(attr.get(), XYZ(), XYZ(9, 0, 0), 0, 1);
    // The order of the two calls matters. Each notes its side on the line, and the second answer
    // builds on what the first has left there.
    EXPECT_EQ(resolveCoincidentEdge(&line, *face, -1), c.onNegativeSide) << &c - cases;
    // The note is made whether or not the line was hidden, together with the color of the face. It
    // has to be checked before the second call fills the other side.
    EXPECT_TRUE(line.m_negativeSide.m_isMet && !line.m_positiveSide.m_isMet);
    EXPECT_EQ(line.m_negativeSide.m_color, 0x80123456);
    EXPECT_EQ(resolveCoincidentEdge(&line, *face, 1), c.onBothSides) << &c - cases;
  }
}

}
