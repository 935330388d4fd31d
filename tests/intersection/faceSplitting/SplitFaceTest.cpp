/*
 * Splits faces along lines of constant u and v and checks the pieces: their number, area,
 * orientation, shared edges, history keys and, for ruled surfaces, their profiles. The split
 * happens in place, so the pieces are found by walking over the active faces of the geometry
 * afterwards. New faces and edges draw their ids from one counter that the tests share. The inputs
 * range from faces with holes on many kinds of surface to closed solids whose faces are split one
 * after the other.
 */
#include "intersection/faceSplitting/SplitFace.h"

#include <gtest/gtest.h>

#include <random>
#include <set>

#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "intersection/faceSplitting/BrokenCurve.h"
#include "intersection/faceSplitting/FaceWithHole.h"
#include "intersection/faceSplitting/SurfaceDiscontinuities.h"
#include "pictor/curves/Tolerances.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

int s_lastId = 0;
// Increments first, so after s_lastId = 100 the next id is 101.
int getNextId() { return ++s_lastId; }

// The cuts in u go into params[0], those in v into params[1]. The result holds the active faces of
// the whole geometry, including those that this call didn't touch.
Arr<Face*> split(Geometry& geom, Face* face, std::vector<double> const& us, std::vector<double> const& vs,
                 Err expected = ERR_SUCCESS) {
  Arr<double> params[2] = {toArr(us), toArr(vs)};
  EXPECT_EQ(splitFace(&geom, face, params, getNextId), expected);
  Arr<Face*> pieces;
  for (ActiveFaceIter it(&geom); !it.isDone(); it.increment()) pieces.append(it.data());
  return pieces;
}

// Both faces of an edge see its points at one place.
void expectClosedSeams(Face const* piece) {
  for (ConstEdgeLoopIter it(piece); !it.isDone(); it.increment()) {
    Face const* const other = it.data()->getOtherFace(piece);
    // An edge on the rim of an open sheet has no second face to compare with.
    if (!other) continue;
    int const side = it.data()->getSide(piece);
    for (int i = 0; i < it.data()->numPnts(); ++i) {
      XYZ pnt, otherPnt;
      // An edge point stores parameters for both sides. The pieces may have different parameters
      // for one place, so the points are compared in space.
      piece->evaluate(it.data()->getPnt(i)[side], pnt);
      other->evaluate(it.data()->getPnt(i)[1 - side], otherPnt);
      ASSERT_NEAR(vecDist(pnt, otherPnt), 0, 1e-6);
    }
  }
}

void checkPieces(Arr<Face*> const& pieces, double wholeArea, bool isFlipped) {
  double area = 0;
  for (Face const* piece : pieces) {
    EXPECT_TRUE(piece->validate(TessEpsCntrl(), nullptr));
    EXPECT_EQ(piece->isNormalFlipped(), isFlipped);
    expectClosedSeams(piece);
    // Areas are signed, so a piece that is inside out lowers the sum instead of going unnoticed.
    area += piece->computeArea(/*allowNegative=*/true);
  }
  EXPECT_NEAR(area, wholeArea, 1e-2 * wholeArea);
}

// One of the cuts in u may meet the hole.
TEST(SplitFaceTest, EveryKindOfSurface) {
  // A fixed seed repeats the same cuts in each run.
  std::mt19937 random(11);
  std::uniform_real_distribution<double> fraction(0, 1);
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    for (bool const isFlipped : {false, true}) {
      for (bool const descends : {false, true}) {
        UV const lo(kind.lo), size = UV(kind.hi) - lo;
        // The hole covers 0.4 to 0.6 of the range in both directions. The first cut stays below
        // 0.3 and misses it, the second lies between 0.45 and 0.85 and may run through it. They
        // are at least 0.15 apart, so no piece gets too thin.
        std::vector<double> us = {lo.u + size.u * (0.1 + 0.2 * fraction(random)),
                                  lo.u + size.u * (0.45 + 0.4 * fraction(random))};
        std::vector<double> const vs = {lo.v + size.v * (0.1 + 0.8 * fraction(random))};
        // The cuts needn't be sorted.
        if (descends) std::swap(us[0], us[1]);
        SCOPED_TRACE(testing::Message() << kind.name << (isFlipped ? ", flipped, at " : " at ") << us[0] << ' ' << us[1]
                                        << ' ' << vs[0]);
        Geometry geom{TessEpsCntrl()};
        Face* const face = makeFaceWithHole(kind, geom, isFlipped);
        ASSERT_TRUE(face);
        double const area = face->computeArea(/*allowNegative=*/true);
        // Read before the split, because the orientation of the surface decides which corner piece
        // the original face becomes: the one at the low corner or the one at the high corner.
        bool const keepsLowCorner = face->getSurface()->getOrientFlag();
        Arr<Face*> const pieces = split(geom, face, us, vs);
        // Two cuts in u and one in v make 3 times 2 cells. The hole is too small to break a cell
        // apart.
        EXPECT_EQ(pieces.size(), 6);
        checkPieces(pieces, area, isFlipped);
        if (!face->isActive()) continue;  // a ruled piece, which has new parameters
        double corners[2][2];
        ASSERT_EQ(face->getEnvelopeCorners(corners), ERR_SUCCESS);
        UV const corner(corners[keepsLowCorner ? 0 : 1]), expected = keepsLowCorner ? lo : lo + size;
        EXPECT_NEAR(vecDist2d(corner, expected), 0, 1e-6);
      }
    }
  }
}

// A piece takes over the stretch of the profiles between its cuts. Where the face ends before its surface does, the profiles
// aren't cut.
TEST(SplitFaceTest, RuledPiecesGetTheirStretchOfTheProfiles) {
  // The face covers u from 0.1 to 0.9 of profiles that are 10 long in x. Its hole goes from 0.1 +
  // 0.8 * 0.4 = 0.42 to 0.58, so the cut at 0.5 runs through it.
  SurfaceKind const kind{"",
                         [] {
                           GLine const line(XYZ(0, 0, 0), XYZ(10, 0, 0)), skew(XYZ(0, 1, 0), XYZ(10, 1, 5));
                           return rule(Frame(), &line, &skew);
                         },
                         {0.1, 0},
                         {0.9, 1},
                         true,
                         false};
  Geometry geom{TessEpsCntrl()};
  Face* const face = makeFaceWithHole(kind, geom, /*isFlipped=*/false);
  ASSERT_TRUE(face);
  face->setTag(42);
  double const area = face->computeArea(/*allowNegative=*/true);
  Arr<Face*> const pieces = split(geom, face, {0.3, 0.5}, {});
  checkPieces(pieces, area, /*isFlipped=*/false);
  std::set<std::pair<double, double>> stretches;
  for (Face const* piece : pieces) {
    XYZ start, end;
    static_cast<RuledSurf const*>(piece->getSurface())->getProfileCurve(0)->getEnds(start, end);
    // Rounded so that the set can compare exactly, and in a set because the order of the pieces
    // doesn't matter.
    stretches.insert({std::round(start.x), std::round(end.x)});
    // The piece at the start of the profile keeps the old tag, the others get new ones.
    EXPECT_EQ(piece->getTag() == 42, start.x < 1);
  }
  // The cuts at 0.3 and 0.5 fall on x = 3 and x = 5. The outer stretches go on to 0 and 10, past
  // the ends of the face at 1 and 9.
  EXPECT_EQ(stretches, (std::set<std::pair<double, double>>{{0, 3}, {3, 5}, {5, 10}}));
}

// Profiles with corners, on surfaces that hold them as they are.
TEST(SplitFaceTest, PiecesBetweenBreaksAreSmooth) {
  // Both surfaces break in three places. The lower ruled profile has three inner corners, and the
  // single one of the upper profile coincides with the middle one. The revolved profile has its
  // corners at v = 1, 2 and 3.
  SurfaceKind const kinds[] = {
      {"Ruled",
       [] {
         Owner<GCurve> const low = makeBrokenCurve({{0, 0, 0}, {1, 0, 1}, {2, 0, 0}, {3, 0, 2}, {4, 0, 0}});
         Owner<GCurve> const high = makeBrokenCurve({{0, 3, 0}, {2, 3, 1}, {4, 3, 0}});
         return rule(Frame(), low.get(), high.get());
       },
       {0, 0},
       {1, 1},
       false,
       false},
      {"Revolved",
       [] {
         Owner<GCurve> const profile = makeBrokenCurve({{2, 0, 0}, {3, 0, 1}, {2, 0, 2}, {3, 0, 3}, {2, 0, 4}});
         return Owner<Surface>(revolve(Frame(), *profile));
       },
       {0.5, 0},
       {2.5, 4},
       false,
       false}};
  for (SurfaceKind const& kind : kinds) {
    SCOPED_TRACE(kind.name);
    Geometry geom{TessEpsCntrl()};
    Owner<Surface> surface = kind.make();
    Envelope const box(kind.lo, kind.hi);
    Face* const face = makeFaceForEnvelope(surface, &geom, &box);
    ASSERT_TRUE(face);
    double const area = face->computeArea(/*allowNegative=*/true);
    SplineContinuityToleranceInfo const tols;
    Arr<double> params[2];
    // The breaks found here are passed on as the cuts. The array is free for the searches below
    // once the split is done.
    ASSERT_EQ(findSurfaceC2Discontinuities(face->getSurface(), tols, params, /*checkG2Continuity=*/false), ERR_SUCCESS);
    EXPECT_EQ(splitFace(&geom, face, params, getNextId), ERR_SUCCESS);
    int numPieces = 0;
    double newArea = 0;
    for (ActiveFaceIter it(&geom); !it.isDone(); it.increment(), ++numPieces) {
      // Ruled pieces get profiles without breaks; revolved ones use a smooth stretch of the old profile.
      bool const isRevolved = it.data()->surfaceType() == SURF_TYPE_SURFREV;
      // Without an envelope the search covers the whole surface, which shows that a ruled piece
      // really lost the rest of its profiles.
      Owner<Surface> const searched = it.data()->getSurface()->copy(/*copyEnvelope=*/isRevolved);
      EXPECT_EQ(findSurfaceC2Discontinuities(searched.get(), tols, params, /*checkG2Continuity=*/false),
                ERR_NONE_FOUND);
      newArea += it.data()->computeArea(/*allowNegative=*/true);
    }
    EXPECT_EQ(numPieces, 4);
    EXPECT_NEAR(newArea, area, 1e-2 * area);
  }
}

// All faces one after the other, so that later cuts meet the vertices of earlier ones.
TEST(SplitFaceTest, SolidsStaySolid) {
  std::mt19937 random(13);
  std::uniform_real_distribution<double> fraction(0.1, 0.9);
  for (int i = 0; i < 20; ++i) {
    SCOPED_TRACE(i);
    Owner<Geometry> const solid = i % 2 == 0 ? makeBox({1, 2, 3}) : makeCylinder(1, 2);
    double volume, newVolume;
    ASSERT_EQ(solid->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
    // Collected up front, since splitting adds faces to the solid and a running iteration could
    // come upon new pieces.
    Arr<Face*> faces;
    for (ActiveFaceIter it(solid.get()); !it.isDone(); it.increment()) faces.append(it.data());
    int numFaces = faces.size();
    for (Face* face : faces) {
      double corners[2][2];
      ASSERT_EQ(face->getEnvelopeCorners(corners), ERR_SUCCESS);
      UV const lo(corners[0]), size = UV(corners[1]) - lo;
      // One cut in each direction turns a face into four, three more than before. A box goes from
      // 6 faces to 24.
      numFaces += 3;
      EXPECT_EQ(split(*solid, face, {lo.u + size.u * fraction(random)}, {lo.v + size.v * fraction(random)}).size(),
                numFaces);
    }
    EXPECT_TRUE(solid->validate(GVT_SOLID));
    ASSERT_EQ(solid->computeVolume(&newVolume, /*allowOpen=*/false), ERR_SUCCESS);
    EXPECT_NEAR(newVolume, volume, 1e-3);
  }
}

TEST(SplitFaceTest, NewFacesAndEdgesGetTheirKeys) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  LocalGeomGenerator generator;
  ASSERT_EQ(generator.addFacesAndEdgesToGeomTable(sheet.get(), false, true, false), ERR_SUCCESS);
  sheet->setCurGeomGenerator(&generator);
  Face* const face = getFace(*sheet, 0);
  int const tag = face->getTag();
  s_lastId = 100;
  Arr<Face*> const pieces = split(*sheet, face, {1}, {});
  ASSERT_EQ(pieces.size(), 2);
  EXPECT_EQ(pieces[0], face);
  FaceHist faceHist;
  ASSERT_EQ(generator.getFaceHistForId(pieces[1]->getTag(), &faceHist), ERR_SUCCESS);
  // The key names the face that was split and the id drawn for the piece. That is 102, as 101 was
  // already used up during the split.
  EXPECT_EQ(faceHist, FaceHist(ImportElementSplitFace, tag, 102));
  std::set<int> types;
  for (ConstEdgeLoopIter it(pieces[1]); !it.isDone(); it.increment()) {
    EdgeHist hist;
    // Zero means success, so edges without a recorded history are skipped.
    if (!generator.getEdgeHistForId(it.data()->getTag(), &hist)) types.insert(hist.getKeys()[0]);
  }
  EXPECT_TRUE(types.count(ImportElementSplittingEdge));
  // The generator is destroyed before the sheet, which must not keep a pointer to it.
  sheet->setCurGeomGenerator(nullptr);
}

TEST(SplitFaceTest, CutsThatMissOrFail) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  Face* const face = getFace(*sheet, 0);
  EXPECT_EQ(split(*sheet, face, {}, {}).size(), 1);
  // The sheet spans 0 to 4, so -1 and 9 miss it and 2 alone cuts.
  EXPECT_EQ(split(*sheet, face, {-1, 2, 9}, {}).size(), 2);
  // The count is still 2 from the split before: a null face is refused and the geometry stays as
  // it was.
  EXPECT_EQ(split(*sheet, nullptr, {1}, {}, ERR_BAD_ARGUMENTS).size(), 2);
}

}
