/*
 * Checks which objects may hide which lines, by their layers and by the flags that come from the
 * provider. A Thing bundles a text face with the instance it needs, and tables pair a line with
 * another object and the expected answer. The rules are not symmetric, so it matters which of the
 * two is the line.
 */
#include "VHLR/quadtree/run/LayerRules.h"

#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/faces/AnnotationFacesVHLR.h"

namespace {

// A text in a representation of its own.
struct Thing {
  GRep m_rep;
  GText m_text;
  Owner<GInstanceVHLR> m_instance;
  Owner<TextFaceVHLR> m_face;

  // The members are built in the order of their declaration: the instance needs the
  // representation, and the face needs the instance and the text. The flags go onto the face, not
  // onto the instance.
  Thing(SampleView const& view, SiftLayer layer, uint32_t flags = 0)
      : m_instance(makeSampleInstance(view, m_rep, layer)),
        m_face(new TextFaceVHLR(m_instance.get(), /*index=*/0, &m_text)) {
    m_face->setFlag(flags);
  }
};

// Takes the hiding object first, whereas canObjectAffectLine() takes the line first.
bool affects(Thing const& other, Thing const& line) { return canObjectAffectLine(*line.m_face, *other.m_face); }

constexpr SiftLayer MODEL = SiftModelDefault, AUX = SiftModelDefaultAux, FOREGROUND = SiftDetailForeground,
                    BACKGROUND = SiftDetailBackground, UNDERLAY = SiftUnderlay;
constexpr uint32_t BELOW = FaceVHLR::BELOW_FOREGROUND, SPECIAL = FaceVHLR::SPECIAL, FLAGGED = FaceVHLR::FLAGGED,
                   MARKED = FaceVHLR::MARKED;

TEST(LayerRulesTest, LayersHideWhatLiesUnderThem) {
  SampleView const view;
  constexpr SiftLayer LAYERS[] = {MODEL, AUX, FOREGROUND, BACKGROUND, UNDERLAY};
  struct {
    SiftLayer line;
    // The columns follow LAYERS. The second row, for example, says that a line of the auxiliary
    // layer is hidden by its own layer and the foreground, but not by the model.
    bool isAffected[5];  // by the layers
  } const cases[] = {
      {MODEL, {true, true, true, false, false}},        {AUX, {false, true, true, false, false}},
      {FOREGROUND, {false, false, true, false, false}}, {BACKGROUND, {true, true, true, true, false}},
      {UNDERLAY, {false, false, true, false, true}},    {SiftRetouched, {false, false, false, false, false}}};
  for (auto const& c : cases)
    for (int i = 0; i < 5; ++i)
      EXPECT_EQ(affects(Thing(view, LAYERS[i]), Thing(view, c.line)), c.isAffected[i]) << c.line << ' ' << LAYERS[i];
}

TEST(LayerRulesTest, AnswersOfTheProviderComeBeforeTheLayers) {
  SampleView const view;
  struct {
    SiftLayer line;
    uint32_t lineFlags;
    SiftLayer other;
    uint32_t otherFlags;
    // BELOW stops a foreground object from hiding the model and the background, yet not the
    // underlay. On a line it lets the ordinary foreground hide it, and the model too if the line
    // is SPECIAL and the model's object is not FLAGGED. A MARKED line of the model yields to
    // marked objects there, but still to the auxiliary layer.
    bool isAffected;
  } const cases[] = {
      {MODEL, 0, FOREGROUND, BELOW, false},
      {BACKGROUND, 0, FOREGROUND, BELOW, false},
      {UNDERLAY, 0, FOREGROUND, BELOW, true},
      {FOREGROUND, BELOW, FOREGROUND, 0, true},
      {FOREGROUND, BELOW, FOREGROUND, BELOW, false},
      {FOREGROUND, BELOW, MODEL, 0, false},
      {FOREGROUND, BELOW | SPECIAL, MODEL, 0, true},
      {FOREGROUND, BELOW | SPECIAL, MODEL, FLAGGED, false},
      {MODEL, MARKED, MODEL, 0, false},
      {MODEL, MARKED, MODEL, MARKED, true},
      {MODEL, 0, MODEL, MARKED, true},
      {MODEL, MARKED, AUX, 0, true},
  };
  // The index in the message is a difference of addresses, so the loop variable must be a
  // reference.
  for (auto const& c : cases)
    EXPECT_EQ(affects(Thing(view, c.other, c.otherFlags), Thing(view, c.line, c.lineFlags)), c.isAffected)
        << &c - cases;

  // Such a face hides lines of its own representation and none of another one.
  Thing const within(view, MODEL, FaceVHLR::WITHIN_REPRESENTATION);
  EXPECT_TRUE(affects(within, within));
  EXPECT_FALSE(affects(within, Thing(view, MODEL)));
}

TEST(LayerRulesTest, TextsOfTheModelStayReadable) {
  SampleView const view;
  Thing const model(view, MODEL), aux(view, AUX);
  EXPECT_TRUE(affects(aux, model));
  // The same pair as above, but asked for the text itself instead of a line: here the answer is
  // no.
  EXPECT_FALSE(canFaceAffectObject(*model.m_face, *aux.m_face));
  EXPECT_TRUE(canFaceAffectObject(*model.m_face, *Thing(view, MODEL).m_face));
  EXPECT_TRUE(canFaceAffectObject(*model.m_face, *Thing(view, FOREGROUND).m_face));
}

}
