/*
 * Bends whole boundary models along a curve and compares counts, volumes and areas with exact
 * figures. The arc bender lays the x axis from 0 to 5 * PI onto a quarter circle of radius 10
 * about (0, 10, 0), so an offset in y changes the radius. Results go into a container from the
 * caller, which may be used again, is emptied on failure and can't be the source itself. Tags of
 * the new faces and edges depend on a history computer, with default keys when none is given or
 * when it fails.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/GeomHistComputer.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "solids/bending/SampleBenders.h"
#include "topology/SampleSolids.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

struct Measures {
  int numFaces, numEdges;
  double volume, area;
};

// Counts must match exactly, volume and area within the fraction tol of the expected value.
void expectSolid(Geometry const& geom, Measures const& expected, double tol) {
  GeomValidationInfo info;
  EXPECT_TRUE(geom.validate(GVT_SOLID, &info)) << "problem " << info.getGeomValidationInfoType();
  EXPECT_EQ(geom.getNumActiveFaces(), expected.numFaces);
  EXPECT_EQ(geom.allEdgeCount(), expected.numEdges);
  double volume = 0;
  EXPECT_EQ(geom.computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
  EXPECT_NEAR(volume, expected.volume, tol * expected.volume);
  EXPECT_NEAR(geom.computeTotalArea(), expected.area, tol * expected.area);
}

Owner<Geometry> makeContainer() { return Owner<Geometry>(new Geometry(TessEpsCntrl())); }

TEST(BendGeometryTest, BendsSolids) {
  // The rod is 30 long, but its expected volume and area use this length of about 33.8, so bending
  // stretches it along the helix.
  double const helixLength = std::sqrt(116) * PI;
  Owner<Geometry> const bar = makeBoxBetween({0, -1, 0}, {5 * PI, 1, 1}), rod = makeBoxBetween({0, -1, -1}, {30, 1, 1}),
                        column = makeCylinder(1, 2), roller = makeCylinder(1, 3);
  // Its halves stay tangent along their seams.
  ASSERT_EQ(roller->transform(Trf(XYZ(1, 0, 0), XYZ(0, 0, 1), XYZ(0, -1, 0), XYZ(5, 1.5, 0))), ERR_SUCCESS);
  Trf toMiddle;
  toMiddle.setToTranslation(XYZ(5, 0, 0));
  ASSERT_EQ(column->transform(toMiddle), ERR_SUCCESS);
  GeometryBender const onArc = makeArcBender(), onHelix = makeHelixBender();
  struct {
    char const* name;
    GeometryBender const& bender;
    Geometry const& source;
    Measures measures;
    double tol;
  } const cases[] = {{"bar", onArc, *bar, {6, 12, 10 * PI, 4 + 30 * PI}, 1e-4},
                     {"column", onArc, *column, {4, 6, 2 * PI, 6 * PI}, 1e-3},
                     {"roller", onArc, *roller, {4, 6, 3 * PI, 8 * PI}, 1e-3},
                     {"rod", onHelix, *rod, {6, 12, 4 * helixLength, 8 + 8 * helixLength}, 1e-3}};
  // For the bar, the ends give 2 * 2 * 1 = 4, top and bottom 2 * 10 * PI, and the sides at radii 9
  // and 11 give 4.5 * PI + 5.5 * PI: together 4 + 30 * PI. The solids on the arc lie centred on
  // the guide line, so they keep their volume: what is gained outside radius 10 is lost inside it.
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Owner<Geometry> bent = makeContainer();
    ASSERT_EQ(c.bender.bendGeometry(&c.source, bent), ERR_SUCCESS);
    expectSolid(*bent, c.measures, c.tol);
  }
}

// Free borders along the guide line become arcs when the bending curve is one, those across it stay straight.
TEST(BendGeometryTest, BendsOpenShells) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, -1}, {5 * PI, 1}), makeHole({3, -0.5}, {6, 0.5})});
  Owner<Geometry> bent = makeContainer();
  ASSERT_EQ(makeArcBender().bendGeometry(sheet.get(), bent), ERR_SUCCESS);
  EXPECT_TRUE(bent->validate(GVT_OPEN_SHELL));
  // The sheet lies in the plane of the bend, and the hole of 3 * 1 is centred on the guide line,
  // so both keep their areas.
  EXPECT_NEAR(bent->computeTotalArea(), 10 * PI - 3, 1e-3);
  // Two arcs come from the long sides of the sheet and two from those of the hole.
  int numArcs = 0;
  for (int i = 0; i < bent->allEdgeCount(); ++i) numArcs += bent->getEdgeList()[i]->is3DArc();
  EXPECT_EQ(numArcs, 4);
}

// A free border that is an arc stays one only when it lies across the guide line.
TEST(BendGeometryTest, RoundBorders) {
  for (bool const isAcross : {true, false}) {
    SCOPED_TRACE(isAcross);
    Owner<Geometry> const pipe = makeCylinder(1, 2);
    // Takes off the caps, leaving two half cylinders with a side area of 2 * PI * 2 = 4 * PI. The
    // higher index goes first, so that removing it can't shift the lower one.
    for (int const i : {3, 2}) pipe->removeFace(getFace(*pipe, i), /*makeInactive=*/true);
    Trf place;
    if (isAcross)
      Trf::findRigidBodyTrf(XYZ(), XYZ(0, 0, 1), XYZ(1, 0, 0), XYZ(5, 0, 0), XYZ(1, 0, 0), XYZ(0, 1, 0), &place);
    else
      place.setToTranslation(XYZ(5, 0, 0));
    ASSERT_EQ(pipe->transform(place), ERR_SUCCESS);
    Owner<Geometry> bent = makeContainer();
    ASSERT_EQ(makeArcBender().bendGeometry(pipe.get(), bent), ERR_SUCCESS);
    EXPECT_TRUE(bent->validate(GVT_OPEN_SHELL));
    EXPECT_NEAR(bent->computeTotalArea(), 4 * PI, 1e-2);
    int numArcs = 0;
    for (int i = 0; i < bent->allEdgeCount(); ++i) numArcs += bent->getEdgeList()[i]->is3DArc();
    // Across the guide line, the end circles are carried over without distortion, and two halves
    // at each end make 4. Otherwise they lie in the plane of the bend, where the side nearer the
    // centre is squeezed and the other stretched, so none remains an arc.
    EXPECT_EQ(numArcs, isAcross ? 4 : 0);
  }
}

class KeysFromTags : public GeomHistComputer {
 public:
  // Fails for edges and otherwise gives the key 7 with the source tag, so one run shows both
  // custom keys and the fallback to default ones.
  Err computeKeys(GeomHistType type, int sourceTag, Arr<int>* keys) const override {
    if (type == GHT_EDGE) return ERR_FAILURE;
    keys->append(7);
    keys->append(sourceTag);
    return ERR_SUCCESS;
  }
};

TEST(BendGeometryTest, NamesNewElements) {
  GeometryBender const bender = makeArcBender();
  Owner<Geometry> const box = makeBox();
  LocalGeomGenerator generator;
  Owner<Geometry> bent = makeContainer();
  // Attached once, the generator must still serve the later bends into the same container.
  bent->setCurGeomGenerator(&generator);
  auto const expectKeys = [&](FaceHist const& faceHist, EdgeHist const& edgeHist) {
    EXPECT_EQ(generator.getFaceForHist(faceHist), getFace(*bent, 0));
    EXPECT_EQ(generator.getEdgeForHist(edgeHist), bent->getEdgeList()[0]);
  };
  int const faceTag = getFace(*box, 0)->getTag(), edgeTag = getFace(*box, 0)->getFirstLoop()->first()->getTag();
  EdgeHist const defaultEdgeHist(BentEdge, edgeTag, -1, -1);
  ASSERT_EQ(bender.bendGeometry(box.get(), bent), ERR_SUCCESS);
  expectKeys(FaceHist(BentFace, faceTag, -1), defaultEdgeHist);

  DbgReportCapture const reports;
  KeysFromTags const fromTags;
  ASSERT_EQ(bender.bendGeometry(box.get(), bent, &fromTags), ERR_SUCCESS);
  expectKeys(FaceHist(7, faceTag, -1), defaultEdgeHist);
  // One report for each of the 12 edges of the box, which then get their default keys.
  EXPECT_EQ(reports.count("BentEdgeHistGenerator::generateHistory failed"), 12);

  // Without history the face has the tag -1, whereas copying gives the loops the tags of the
  // source.
  GeomHistComputerNoHistory const noHistory;
  ASSERT_EQ(bender.bendGeometry(box.get(), bent, &noHistory), ERR_SUCCESS);
  EXPECT_EQ(getFace(*bent, 0)->getTag(), -1);
  GeomHistComputerCopyTags const copyTags;
  ASSERT_EQ(bender.bendGeometry(box.get(), bent, &copyTags), ERR_SUCCESS);
  EXPECT_EQ(getLoopTags(*bent), getLoopTags(*box));
}

TEST(BendGeometryTest, FailuresLeaveNothingBehind) {
  GeometryBender const bender = makeArcBender();
  // The target starts as a full box, so that the failed run has something to clear.
  Owner<Geometry> bent = makeBox(), source = makeBoxBetween({1, 8, 0}, {3, 12, 1});  // across the centre of the bend
  DbgReportCapture const reports;
  EXPECT_NE(bender.bendGeometry(source.get(), bent), ERR_SUCCESS);
  EXPECT_EQ(bent->m_faces.size(), 0);

  // Bending a solid into its own holder is refused before the solid is touched, so its six faces
  // survive.
  EXPECT_EQ(bender.bendGeometry(source.get(), source), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(source->getNumActiveFaces(), 6);
}

}
