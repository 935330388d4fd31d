/*
 * Checks how the hatching of a face is turned into separate lines and put back after some of them
 * have changed. FilledSheet supplies a hatched face; buildFillBoundary hands out its lines, and
 * rebuildFilling writes the remaining ones to a copy of the face in a work geometry. The other
 * tests cover fillings that yield no lines, a line of the wrong kind, fillings that come from the
 * draw provider, and the choice of the geometry that receives the copies.
 */
#include "VHLR/quadtree/faces/FaceFillings.h"

#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

namespace {

// A filled face of 4 x 3 with lines along x at 0.5, 1.5 and 2.5, and along y at 1 and 3.
struct FilledSheet {
  SampleView m_view;
  GRep m_rep;
  // Reads the two members above, so it must stay below them. The face comes last because it refers
  // to the record and the sheet, and so it is destroyed first.
  Owner<GInstanceVHLR> m_record = makeSampleInstance(m_view, m_rep);
  Owner<Geometry> m_sheet = makeSheet({makeRectangle({0, 0}, {4, 3})});
  Owner<FaceFaceVHLR> m_face;

  explicit FilledSheet(uint32_t flags = GFilling::ModelPattern) {
    FillPattern pattern;
    // Steps by 1 from 0.5, so three lines fit into the height of 3. The second grid steps by 2
    // from 1, and only 1 and 3 fit into the width of 4.
    pattern.m_grids.append(FillGrid{0, {0, 0.5}, 1, 0, {}});
    pattern.m_grids.append(FillGrid{HALF_PI, {1, 0}, 2, 0, {}});
    GFilling* const filling = getFace(*m_sheet, 0)->getFillingForWrite();
    filling->setFlags(flags);
    EXPECT_EQ(filling->placeFaceHatching(XYZ(), XYZ(1, 0, 0), 1, false, &pattern, ElementId(3), 0, false), ERR_SUCCESS);
    m_face = createFaceFaceVHLR(m_record.get(), m_record.get(), getFace(*m_sheet, 0), m_sheet.get());
  }
};

TEST(FaceFillingsTest, FillingsBecomeLinesAndComeBack) {
  FilledSheet sample;
  FaceFaceVHLR& face = *sample.m_face;
  OwnerArr<LineVHLR> lines;
  ASSERT_TRUE(face.buildFillBoundary(/*perspective=*/false, /*scale=*/1, lines));
  ASSERT_EQ(lines.size(), 5);
  for (int i = 0; i < lines.size(); ++i) {
    // The tag is the index of the grid in the pattern; rebuildFilling needs it to give each piece
    // back to its family.
    EXPECT_EQ(lines[i]->getNodeTag(), i < 3 ? 0 : 1);
    EXPECT_EQ(lines[i]->m_flags & 0x1110, 0x1110u);
    EXPECT_EQ(lines[i]->m_ownerFace, &face);
    EXPECT_FALSE(lines[i]->m_viewBox.isEmpty());
  }

  // What is left visible goes to a copy: the pieces of each family in their order, without those that have no length.
  GLine* const shrunk = static_cast<GLine*>(lines[1]->getGNode());
  // A length of 1e-10 counts as none, so this line must be missing from the result.
  ASSERT_EQ(shrunk->setEnds(XYZ(1, 1, 0), XYZ(1 + 1e-10, 1, 0)), ERR_SUCCESS);
  // Mixes the families: the array now holds 1, 0, 0, 1, 0, with the shrunk line in slot 1.
  std::swap(lines.slot(0), lines.slot(4));
  XYZ starts[5];
  // Read before rebuildFilling gets the lines.
  for (int i = 0; i < 5; ++i) lines[i]->evaluate(0, starts[i]);
  face.rebuildFilling(/*scale=*/1, lines);
  EXPECT_TRUE(face.hasFlag(FaceVHLR::DONE));
  Geometry const* const work = getWorkGeometry(*sample.m_record, face, sample.m_sheet.get());
  ASSERT_EQ(work->m_faces.size(), 1);
  Face const* const copy = getFace(*work, 0);
  EXPECT_EQ(copy->getTag(), face.m_face->getTag());
  Arr<GFillingLine> const& pieces = copy->getFilling()->getFillingLines();
  ASSERT_EQ(pieces.size(), 4);
  // Family 0 keeps slots 2 and 4, family 1 slots 0 and 3, each in the order of the array.
  int const order[] = {2, 4, 0, 3};
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(pieces[i].family, i < 2 ? 0 : 1);
    EXPECT_TRUE(vecAlmostEqual2d(pieces[i].a, starts[order[i]])) << i;
  }
  // The face itself is left without lines; the pieces are found in the copy only.
  EXPECT_TRUE(face.m_face->getFilling()->getFillingLines().empty());
}

TEST(FaceFillingsTest, SomeFillingsHaveNoLines) {
  struct {
    uint32_t flags;
    bool perspective, isBuilt;
    int numLines;
  } const cases[] = {{GFilling::ModelPattern, true, true, 5},
                     {0, true, true, 0},  // drafting patterns
                     {0, false, true, 5},
                     {GFilling::ModelPattern | GFilling::Solid, false, false, 0},
                     {GFilling::ModelPattern | GFilling::Transparent, false, false, 0}};
  // Must be a reference, since the trace computes the index of the case from its address.
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    FilledSheet sample(test.flags);
    OwnerArr<LineVHLR> lines;
    EXPECT_EQ(sample.m_face->buildFillBoundary(test.perspective, /*scale=*/1, lines), test.isBuilt);
    EXPECT_EQ(lines.size(), test.numLines);
    // No rebuildFilling follows here, so the test releases the lines itself.
    for (int i = 0; i < lines.size(); ++i) lines[i]->release();
  }
}

TEST(FaceFillingsTest, OneStrangeLineStopsTheFilling) {
  FilledSheet sample;
  GPolyMesh mesh;
  OwnerArr<LineVHLR> lines;
  // An edge of a mesh can't be a piece of hatching. The mesh is declared before the lines because
  // they refer to it.
  lines.append(createFacetEdgeVHLR(sample.m_record.get(), nullptr, 0, 1, new SharedMeshVHLR(&mesh)));
  DbgReportCapture const reports;
  sample.m_face->rebuildFilling(/*scale=*/1, lines);
  EXPECT_EQ(reports.count("Unknown GNode type"), 1);
  EXPECT_FALSE(sample.m_face->hasFlag(FaceVHLR::DONE));
  // The line is rejected before a work geometry is made, so no half-filled copy stays behind.
  EXPECT_TRUE(sample.m_record->m_workGeometries.empty());
}

// The view draws faces with the filling of an element.
class ElementFillingProvider : public GDrawProvider {
 public:
  GFilling m_filling;
  ElementId getFillingElementId(DBView const*, GRepHolder const&, int) const override { return ElementId(8); }
  RefPtr<GFillingHolder> makeFilling(GFace const*, ElementId) const override {
    return new GFillingHolder(const_cast<GFilling*>(&m_filling));
  }
};

TEST(FaceFillingsTest, FacesKeepTheFillingOfTheView) {
  FilledSheet sample;
  // Without a draw provider the face keeps its own filling, even when it is its own source.
  sample.m_face->takeFillingFrom(*sample.m_face);
  EXPECT_EQ(sample.m_face->m_face->getFilling()->getFlags(), GFilling::ModelPattern);
  RefPtr<ElementFillingProvider> const provider = new ElementFillingProvider;
  provider->m_filling.setFlags(GFilling::Solid);
  sample.m_view.getRecord().setDrawProvider(provider.get());
  sample.m_face->takeFillingFrom(*sample.m_face);
  EXPECT_EQ(sample.m_face->m_face->getFilling()->getFlags(), GFilling::Solid);
}

TEST(FaceFillingsTest, CopiesOfFacesStayInTheirGeometry) {
  FilledSheet sample;
  FaceFaceVHLR& face = *sample.m_face;
  Geometry* const geom = sample.m_sheet.get();
  Geometry* const work = getWorkGeometry(*sample.m_record, face, geom);
  EXPECT_NE(work, geom);
  // The clone gets the same work geometry, so copies made through either object end up together.
  EXPECT_EQ(getWorkGeometry(*sample.m_record, *face.clone(), geom), work);
  // A face made by the engine needs no second copy, and its own geometry serves as the work
  // geometry.
  face.setFlag(FaceVHLR::ENGINE_MADE);
  EXPECT_EQ(getWorkGeometry(*sample.m_record, face, geom), geom);
  face.discard();
  EXPECT_EQ(face.getGNode(), nullptr);
  // Discarding also takes the face out of its geometry, not just out of the record.
  EXPECT_EQ(geom->m_faces.size(), 0);
}

}
