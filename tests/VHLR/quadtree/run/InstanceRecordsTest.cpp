/*
 * Checks how the representations of a view become instance records, and which place in depth,
 * layer, flags and order they get. The fixture's add() fills the view record's arrays of
 * representations and layers, createInstanceRecords() reads them together with the run state, and
 * the tests compare the records with values worked out by hand. The last test goes one level
 * deeper and places instances within a parent record. The run state outlives a test, so the
 * fixture saves it, clears both bands and puts it back at the end.
 */
#include "VHLR/quadtree/run/InstanceRecords.h"

#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/run/VHLRRunState.h"

namespace {

// Representations, each with a number of instances.
class InstanceRecordsTest : public testing::Test {
 protected:
  SampleView m_view;
  OwnerArr<GRep> m_reps;
  // Member initializers run before the constructor's body, so this copy still holds the state from
  // before the bands are cleared.
  VHLRRunState m_oldState = getVHLRRunState();

  InstanceRecordsTest() { getVHLRRunState().m_foreground = getVHLRRunState().m_background = {}; }
  ~InstanceRecordsTest() override { getVHLRRunState() = m_oldState; }

  void add(SiftLayer layer, int numInstances = 0) {
    auto* const rep = new GRep;
    // The size is read before the append, so the ids count up from 100 in the order of the calls
    // and m_reps[i] has the id 100 + i.
    rep->setElementId(ElementId(100 + m_reps.size()));
    for (int i = 0; i < numInstances; ++i) rep->attachSubNode(new GInstance);
    m_reps.append(rep);
    // A representation and its layer are matched by index, so both arrays must grow together.
    m_view.getRecord().getGRepsFW().append(rep);
    m_view.getRecord().getSiftLayersFW().append(layer);
  }
};

TEST_F(InstanceRecordsTest, DetailLayersFillBandsInTheirOrder) {
  add(SiftDetailForeground, 10);
  add(SiftModelDefault, 3);
  add(SiftDetailForeground, 20);
  add(SiftDetailBackground, 2);
  add(SiftDetailBackground);
  add(SiftUnderlay);
  // A stale step, which the count for this view has to replace.
  getVHLRRunState().m_background.m_step = 77;

  Trf viewTrf, underlayTrf;
  viewTrf.t[2] = 5;
  underlayTrf.t[0] = 9;
  OwnerArr<GInstanceVHLR> records;
  createInstanceRecords(m_view.getRecord(), viewTrf, underlayTrf, records);
  VHLRRunState const& state = getVHLRRunState();
  // The foreground has 2 representations with 10 + 20 instances. That makes 32 places, a scale of
  // 31250 and a step one above it. In the background 2 representations and 2 instances make 4
  // places, hence 250000 + 1.
  EXPECT_DOUBLE_EQ(state.m_foreground.m_scale, 1e6 / 32);
  EXPECT_EQ(state.m_foreground.m_step, 31251);
  EXPECT_EQ(state.m_background.m_step, 250001);

  // A representation takes one place for itself and one for each instance. The first of the
  // foreground has number 1 and takes 11 places, so the next one has number 12 and lies 11 * 31250
  // higher. In the background the second one follows after 3 places: -2e6 + 3 * 250000 = -1.25e6.
  // The underlay follows its own transform and not the view's 5.
  struct {
    XYZ offset;
    int depthNumber;
  } const expected[] = {{{0, 0, 5 + 2e6}, 1}, {{0, 0, 5}, 0},          {{0, 0, 5 + 2e6 + 11 * 1e6 / 32}, 12},
                        {{0, 0, 5 - 2e6}, 1}, {{0, 0, 5 - 1.25e6}, 4}, {{9, 0, 0}, 0}};
  ASSERT_EQ(records.size(), 6);
  for (int i = 0; i < 6; ++i) {
    EXPECT_TRUE(almostEqual(XYZ(records[i]->getTrf().t), expected[i].offset)) << i;
    EXPECT_EQ(records[i]->m_depthNumber, expected[i].depthNumber) << i;
    EXPECT_EQ(records[i]->m_elementId, 100 + i);
    EXPECT_EQ(records[i]->m_flags, 0u);
  }

  // A layer that is gone keeps its step.
  m_view.getRecord().getSiftLayersFW()[0] = m_view.getRecord().getSiftLayersFW()[2] = SiftModelDefault;
  countLayerInstances(m_view.getRecord());
  EXPECT_EQ(state.m_foreground.m_step, 31251);
}

class SortingProvider : public GDrawProvider {
 public:
  GRep const *m_flagged = nullptr, *m_marked = nullptr;
  crs::Map<GRep const*, int> m_kinds;
  int classifyRepresentation(DBView const*, GRepHolder const& rep, Overrides const*, bool*) const override {
    auto const found = m_kinds.find(rep.getGRep());
    return found == m_kinds.end() ? 0 : found->second;
  }
  bool isRepresentationFlagged(DBView const*, GRepHolder const& rep) const override {
    return rep.getGRep() == m_flagged;
  }
  bool isMarkedNode(DBView const*, GNode const* node) const override { return node == m_marked; }
};

TEST_F(InstanceRecordsTest, HostAndProviderSortTheRepresentations) {
  for (SiftLayer layer : {SiftModelDefault, SiftDetailForeground, SiftModelDefault, SiftDetailForeground}) add(layer);
  RefPtr<SortingProvider> const provider = new SortingProvider;
  provider->m_flagged = m_reps[0];
  provider->m_marked = m_reps[2];
  provider->m_kinds = {{m_reps[0], 10}, {m_reps[3], 1}};
  m_view.getRecord().setDrawProvider(provider.get());
  getVHLRRunState().m_elementEdgeTest = [](ADocument*, ElementId id) { return id == 101 || id == 103; };
  m_view.m_retouchTable.setRec(RetouchTableKey(ElementId(102)), RetouchTableRec(ElementId(7)));

  OwnerArr<GInstanceVHLR> records;
  createInstanceRecords(m_view.getRecord(), Trf(), Trf(), records);
  // Elements whose edges the host edits, 101 and 103, come first; within both groups the order of
  // the representations stays. Kind 1 moves 103 from the foreground's band to far below the model,
  // while kind 10 makes 100 special and leaves its depth alone.
  struct {
    int id;
    double z;
    uint32_t flags;
  } const expected[] = {{101, 2e6, 0},
                        {103, 1 - 3e6, GInstanceVHLR::BELOW_FOREGROUND},
                        {100, 0, GInstanceVHLR::FLAGGED | GInstanceVHLR::SPECIAL},
                        {102, 0, GInstanceVHLR::MARKED | GInstanceVHLR::RETOUCHED}};
  ASSERT_EQ(records.size(), 4);
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(records[i]->m_elementId, expected[i].id);
    EXPECT_EQ(records[i]->getTrf().t[2], expected[i].z);
    EXPECT_EQ(records[i]->m_flags, expected[i].flags);
    EXPECT_EQ(records[i]->m_hostEditsEdges, i < 2);
  }
}

TEST_F(InstanceRecordsTest, RetouchedElementsHaveNoLocalSilhouettes) {
  constexpr ElementId current(7);
  for (int i = 0; i < 3; ++i) add(SiftModelDefault);
  m_view.m_retouchTable.setRec(RetouchTableKey(ElementId(101)), RetouchTableRec(current));
  // Being retouched is not enough: style 8 is never the current one, so 102 stays without the flag
  // in all four rounds.
  m_view.m_retouchTable.setRec(RetouchTableKey(ElementId(102)), RetouchTableRec(ElementId(8)));
  for (bool const hasSilhouettes : {false, true}) {
    for (bool const hasCurrentStyle : {false, true}) {
      m_view.getRecord().getLocalSilhouetteManager().m_styleId = ElementId(hasSilhouettes ? 3 : -1);
      m_view.m_retouchTable.m_currentStyleId = hasCurrentStyle ? current : ElementId();
      OwnerArr<GInstanceVHLR> records;
      createInstanceRecords(m_view.getRecord(), Trf(), Trf(), records);
      for (int i = 0; i < 3; ++i)
        EXPECT_EQ(records[i]->hasFlag(GInstanceVHLR::NO_LOCAL_SILHOUETTES),
                  hasSilhouettes && hasCurrentStyle && i == 1);
    }
  }
}

TEST_F(InstanceRecordsTest, NestedInstancesStandInFrontOfWhatCameBefore) {
  AuxDataVHLR& view = m_view.getRecord();
  view.setDir(XYZ(0, 1, 0));
  getVHLRRunState().m_foreground.m_step = 1000;
  GInstance node;
  Trf trf;
  trf.t[0] = 2;
  for (SiftLayer layer : {SiftModelDefault, SiftDetailForeground}) {
    GRep rep;
    Owner<GInstanceVHLR> const parent = makeSampleInstance(m_view, rep, layer);
    parent->setFlag(GInstanceVHLR::FLAGGED | GInstanceVHLR::MARKED | GInstanceVHLR::WITHIN_REPRESENTATION);
    getVHLRRunState().m_instanceDepth = 4;
    for (int i : {0, 1}) {
      Owner<GInstanceVHLR> const nested =
          createNestedInstance(view, &node, parent.get(), trf, /*retouched=*/false, Pick(ElementId(1)));
      // Places run along the view direction, here y. In the foreground the counter goes from 4 to
      // 5 for the first instance, then on by the step to 1005; the second one takes 1006 and
      // leaves 2006. In the model the counter rests.
      double const place = layer == SiftModelDefault ? 0 : 5 + i * 1001;
      EXPECT_TRUE(almostEqual(XYZ(nested->getTrf().t), XYZ(2, place, 0)));
      EXPECT_EQ(nested->m_layer, layer);
      // A nested instance takes over its parent's flags except MARKED.
      EXPECT_EQ(nested->m_flags, GInstanceVHLR::FLAGGED | GInstanceVHLR::WITHIN_REPRESENTATION);
    }
    EXPECT_EQ(getVHLRRunState().m_instanceDepth, layer == SiftModelDefault ? 4 : 2006);
  }
}

}
