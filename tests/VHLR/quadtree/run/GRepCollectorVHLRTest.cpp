/*
 * Checks the three ways the collector walks a representation: listing tags, deleting what a view
 * cannot show, and building line records. The fixture fills one GRep with tagged nodes, and
 * collect() sends a collector over it in the mode wanted. Results come back through the arrays
 * passed in or, when stripping, as changes to the GRep itself.
 */
#include "VHLR/quadtree/run/GRepCollectorVHLR.h"

#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleBodies.h"
#include "VHLR/quadtree/SampleView.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

class GRepCollectorTest : public testing::Test {
 protected:
  GRep m_rep;

  template <class T>
  T* add(T* node, int tag = -1, VisibleType type = VT_VISIBLE) {
    node->setTag(tag);
    node->setVisibleType(type);
    m_rep.attachSubNode(node);
    return node;
  }
  GLine* addLine(int tag, VisibleType type = VT_VISIBLE) { return add(new GLine(XYZ(), XYZ(1, 0, 0)), tag, type); }

  void collect(SampleView const& view, GRepCollectorVHLR::Mode mode, Arr<ElementId>* ids,
               GInstanceVHLR* owner = nullptr, OwnerArr<LineVHLR>* lines = nullptr,
               OwnerArr<FaceVHLR>* faces = nullptr) {
    ViewRegistryVHLR registry;
    // Constructing the collector does the whole walk, so the temporary is enough. Retouches are
    // looked up only when an owner is given.
    GRepCollectorVHLR(&registry, &m_rep, nullptr, nullptr, owner, owner, /*retouched=*/owner != nullptr,
                      Pick(ElementId(1)), lines, faces, nullptr, ids, &view.getRecord(), mode, nullptr, nullptr);
  }
};

TEST_F(GRepCollectorTest, TagsComeInTheOrderOfTheTree) {
  add(makeSheet({makeRectangle({0, 0}, {1, 1})}).release(), 20);
  addLine(30);
  addLine(-1);
  addLine(31, VT_1);
  add(new GInstance, 40);
  Arr<ElementId> ids;
  collect(SampleView(), GRepCollectorVHLR::MODE_IDS, &ids);
  // The line without a tag (-1) and the one of type VT_1 are missing. The 1 is found within the
  // sheet, so it comes between 20 and 30.
  EXPECT_EQ(std::vector<int>(ids.begin(), ids.end()), (std::vector<int>{20, 1, 30, 40}));
}

TEST_F(GRepCollectorTest, WhatAViewNeverShowsIsDeleted) {
  for (bool const perspective : {false, true}) {
    // Both rounds share m_rep, and the first has already stripped it.
    m_rep.deleteSubNodes();
    addLine(1);
    addLine(2, VT_HIDDEN);
    add(new GText, 3);
    add(new GGTag, 4, VT_TAG);
    add(makeBox().release(), 5, VT_3);
    add(makeBox().release(), 6, VT_HIDDEN);
    auto* const filter = add(new GFilter, 7);
    filter->addDirectionCondition(/*type=*/0, /*comparison=*/8, XYZ(1, 0, 0));  // the view looks along z
    collect(SampleView(perspective), GRepCollectorVHLR::MODE_STRIP, nullptr);
    std::vector<int> tags;
    for (int i = 0; i < m_rep.numSubNodes(); ++i) tags.push_back(m_rep.getSubNode(i)->getTag());
    // Hidden nodes go in both views, the text and the tag only in perspective. The filter stays
    // although its direction is not that of the view.
    EXPECT_EQ(tags, perspective ? (std::vector<int>{1, 5, 7}) : (std::vector<int>{1, 3, 4, 5, 7}));
  }
}

TEST_F(GRepCollectorTest, RetouchedStretchesAreLinesOfTheirOwn) {
  SampleView view;
  addLine(30);
  view.m_retouchTable.m_currentStyleId = ElementId(8);
  RetouchTableRec record(ElementId(7));
  record.addBreak(0.25, ElementId(8));
  record.addBreak(0.5, ElementId());
  // The path must start with the element id that collect() passes and end with the tag of the
  // line, or the record is not found.
  Pick pick(ElementId(1));
  pick.pushTag(30);
  view.m_retouchTable.setRec(RetouchTableKey(pick, RetouchTableKey::PP_NODE), record);

  Owner<GInstanceVHLR> const owner = makeSampleInstance(view, m_rep);
  OwnerArr<LineVHLR> lines;
  OwnerArr<FaceVHLR> faces;
  collect(view, GRepCollectorVHLR::MODE_BUILD, nullptr, owner.get(), &lines, &faces);
  struct {
    uint32_t flags;
    // The whole line stays as an excluded record. From 0 to 0.25 it has style 7, not the current
    // 8, and gets no stretch; the stretches with style 8 and with the invalid id do.
    double start, end;
  } const expected[] = {{LineVHLR::FROM_NODE | LineVHLR::EXCLUDED, 0, 1},
                        {LineVHLR::FROM_NODE | LineVHLR::RETOUCH_SEGMENT, 0.25, 0.5},
                        {LineVHLR::FROM_NODE | LineVHLR::RETOUCH_SEGMENT, 0.5, 1}};
  ASSERT_EQ(lines.size(), 3);
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(lines[i]->m_flags, expected[i].flags | LineVHLR::ON_MODEL_DEFAULT);
    EXPECT_EQ(lines[i]->m_start, expected[i].start);
    EXPECT_EQ(lines[i]->m_end, expected[i].end);
    EXPECT_EQ(lines[i]->m_index, i);
  }
}

}
