/*
 * Checks that validation passes sound loops and names the first problem of damaged ones. FrontLoop
 * gives each case a fresh box with pointers to the parts around one loop; a case damages them, and
 * the type and pointers recorded in GeomValidationInfo are compared with what it announced. Two
 * more tests cover edge chains in the wrong order and an envelope that is larger than needed,
 * which is reported but still valid.
 */
#include <gtest/gtest.h>

#include <functional>

#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

TEST(LoopValidationTest, LoopsOfBodiesAreValid) {
  for (Owner<Geometry> const& geom : {makeBox(), makeCylinder(), makeConeSector()}) {
    for (int i = 0; i < geom->m_faces.size(); ++i) {
      getFace(*geom, i)->updateEnvelope(/*updateLoops=*/true);
      GeomValidationInfo info;
      // A wrong type is set beforehand, so the check below shows that a successful validation
      // resets the record.
      info.set(GVI_NULL_FACE);
      EXPECT_TRUE(getFace(*geom, i)->getFirstLoop()->debugValidate(TessEpsCntrl(), &info));
      EXPECT_EQ(info.getGeomValidationInfoType(), GVI_VALID);
    }
  }
}

// The front of a box.
struct FrontLoop {
  // Members are initialized in the order of declaration, and each one here is found through those
  // before it. The box must stay first.
  Owner<Geometry> box = makeBox();
  Face *face = getFace(*box, 2), *top = getFace(*box, 1);
  EdgeLoop* loop = face->getFirstLoop();
  Edge *first = loop->first(), *second = first->next(face), *last = loop->last();
  int side = first->getSide(face);
};

TEST(LoopValidationTest, FirstProblemIsNamed) {
  using Values = std::vector<void const*>;
  struct {
    GeomValidationInfoType type;
    // The order of the pointers counts, as they are compared one by one. For a wrong link the
    // record holds the element, the link it has and the link expected.
    std::function<Values(FrontLoop&)> damage;  // answers with what the record is to name
  } const cases[] = {
      {GVI_FACES_OF_EDGE_ARE_IDENTICAL,
       [](FrontLoop& f) -> Values {
         f.first->m_face[0] = f.first->m_face[1] = f.face;
         return {f.first};
       }},
      {GVI_EDGELOOP_HAS_NO_EDGES,
       [](FrontLoop& f) -> Values {
         f.loop->setNext(f.loop);
         return {f.loop};
       }},
      {GVI_EDGELOOP_HAS_NO_FACE,
       [](FrontLoop& f) -> Values {
         f.loop->m_pFace = nullptr;
         return {f.loop};
       }},
      {GVI_SINGLE_EDGE_IN_EDGELOOP,
       [](FrontLoop& f) -> Values {
         // With the first edge as both next and previous, the loop looks as if it had a single
         // edge.
         f.loop->setPrev(f.first);
         return {f.loop};
       }},
      {GVI_EDGELOOP_HAS_INVALID_PREV_PTR,
       [](FrontLoop& f) -> Values {
         f.loop->setPrev(f.loop);
         return {f.loop};
       }},
      {GVI_EDGE_APPEARS_TWICE_IN_EDGELOOP,
       [](FrontLoop& f) -> Values {
         // The walk comes back to the first edge without ever reaching the loop, which would end
         // it.
         f.second->setNext(f.first, f.face);
         return {f.first, f.loop};
       }},
      {GVI_EDGE_OF_EDGELOOP_POINTS_TO_DIFFERENT_FACE,
       [](FrontLoop& f) -> Values {
         f.first->m_face[f.side] = f.top;
         return {f.first, f.loop};
       }},
      {GVI_EDGE_HAS_INVALID_PREV_PTR,
       [](FrontLoop& f) -> Values {
         f.second->setPrev(f.loop, f.face);
         return {f.second, f.loop, f.first};
       }},
      {GVI_EDGE_HAS_NULL_PREV_OR_NEXT_PTR_ON_OTHER_SIDE,
       [](FrontLoop& f) -> Values {
         f.first->m_next[1 - f.side] = nullptr;
         return {f.first};
       }},
      {GVI_EDGES_DO_NOT_MEET_ON_FACE,
       [](FrontLoop& f) -> Values {
         // Moves the point where the second edge starts in the loop's direction, so it no longer
         // meets the end of the first. That start is m_first if the edge runs with the loop,
         // otherwise m_last.
         int const side = f.second->getSide(f.face);
         (f.second->runsWithLoop(side) ? f.second->m_first : f.second->m_last)[side][0] += 0.1;
         return {f.first, f.second, f.face};
       }},
      {GVI_EDGELOOP_HAS_INCORRECT_PREV_PTR,
       [](FrontLoop& f) -> Values {
         f.loop->m_isOpen = true;
         f.loop->setPrev(f.second);
         return {f.loop, f.second, f.last};
       }},
      {GVI_EDGELOOP_HAS_UNSET_ENVELOPE,
       [](FrontLoop& f) -> Values {
         f.loop->m_envelope.unset();
         return {f.loop};
       }},
      {GVI_EDGELOOP_ENVELOPE_IS_TOO_SMALL,
       [](FrontLoop& f) -> Values {
         // Both corners become the same one, so the envelope shrinks to a point. It is set, but
         // doesn't hold the edges.
         f.loop->m_envelope = Envelope(f.loop->m_envelope[0], f.loop->m_envelope[0]);
         return {f.loop};
       }},
  };
  DebugGeomValidationOptions options;
  options.setGeomValidateWarnType(GVW_SILENT);
  for (auto const& test : cases) {
    SCOPED_TRACE(test.type);
    FrontLoop front;
    Values const values = test.damage(front);
    GeomValidationInfo info;
    EXPECT_FALSE(front.loop->debugValidate(TessEpsCntrl(), options, &info));
    EXPECT_EQ(info.getGeomValidationInfoType(), test.type);
    EXPECT_EQ(Values(info.getPtrVals().begin(), info.getPtrVals().end()), values);
    // The basic checks leave the size of envelopes out.
    EXPECT_EQ(front.loop->validate(TessEpsCntrl(), nullptr), test.type == GVI_EDGELOOP_ENVELOPE_IS_TOO_SMALL);
  }
}

TEST(LoopValidationTest, ChainsFollowTheRing) {
  Owner<Geometry> const sheet = makeSheet({makeCircle(40)});
  Face* const face = getFace(*sheet, 0);
  face->updateEnvelopeOptimizeLoopChains(/*changed=*/nullptr);
  EdgeLoopWithChainEnvelopes* const loop = getEdgeLoopWithChainEnvelopes(face->getFirstLoop());
  // The indices 0 to 3 used below need exactly these four chains, so the test stops here if there
  // are others.
  ASSERT_EQ(loop->numChains(), 4);
  GeomValidationInfo info;
  EXPECT_TRUE(loop->debugValidate(TessEpsCntrl(), &info));
  Arr<EdgeChainWithEnvelope> chains;
  // Each chain stays intact, but swapping the middle two means that one no longer starts where the
  // one before it ends.
  for (int i : {0, 2, 1, 3}) chains.append(loop->getByIndex(i));
  loop->setChainsWithEnvelopes(chains);
  EXPECT_FALSE(loop->debugValidate(TessEpsCntrl(), &info));
  EXPECT_EQ(info.getGeomValidationInfoType(), GVI_EDGELOOP_HAS_INVALID_EDGE_CHAINS);
}

TEST(LoopValidationTest, SpareEnvelopeIsReported) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
  EdgeLoop* const loop = getFace(*sheet, 0)->getFirstLoop();
  // The square reaches only to 1 in the first direction, so this point doubles the envelope's
  // width. Too large an envelope still holds the loop, unlike one that is too small.
  loop->addPntToEnvelope(UV(2, 1));
  DbgReportCapture reports;
  EXPECT_TRUE(loop->debugValidate(TessEpsCntrl(), nullptr));
  EXPECT_EQ(reports.count("EdgeLoop's envelope is larger than necessary."), 1);
}

}
