/*
 * Checks how the loops of one face are sorted into outer loops and holes. Each case hands squares
 * to prepareFaceLoops as a single face and compares the counted issues, the faces that come back
 * and the loop data computed beside them. Both build modes go through the same table, and only the
 * expected answer to a refused face differs between them.
 */
#include "builders/tessellated/LoopArrangement.h"

#include <gtest/gtest.h>

#include "builders/SampleFaceSets.h"
#include "builders/tessellated/FacePreparation.h"
#include "pictor/curves/Tolerances.h"

namespace {

using Issue = TessellatedBuildIssueType;

// The low corners of squares say which they are.
std::vector<std::vector<double>> getLowCorners(Arr<TessFaceDesc> const& faces) {
  std::vector<std::vector<double>> corners;
  for (TessFaceDesc const& face : faces) {
    corners.emplace_back();
    // The first corner stands for the whole loop, which works as long as makeSquare3d starts at
    // the low corner; square(3, 4) is read as 3.
    for (Arr<XYZ> const& loop : face.getBoundary()) corners.back().push_back(loop[0].x);
  }
  return corners;
}

TEST(LoopArrangementTest, LoopsAreGrouped) {
  double const eps = TessEpsCntrl().getVertexEps();
  auto const square = [](double low, double high) { return makeSquare3d(low, high); };
  struct {
    std::vector<Polygon3d> loops;
    std::vector<int> issues;
    // Outer loop first, then its holes. With 1, 3, 0 as input the outer square changes places with
    // the first loop, which gives 0, 3, 1 and not 0, 1, 3.
    std::vector<std::vector<double>> faces;  // empty: refused
  } const cases[] = {
      {{square(0, 9), square(1, 2), square(3, 4)}, {}, {{0, 1, 3}}},
      {{square(1, 2), square(3, 4), square(0, 9)},
       {
           Issue::OuterLoopIsNotFirst,
       },
       {{0, 3, 1}}},
      {{square(0, 9), square(10, 12)}, {Issue::InternalMissingError}, {{0}, {10}}},
      {{square(1, 2), square(11, 12), square(0, 9), square(10, 19), square(20, 21)},
       {Issue::OuterLoopIsNotFirst, Issue::OuterLoopIsNotFirst, Issue::InternalMissingError},
       {{0, 1}, {10, 11}, {20}}},
      {{square(0, 9), square(1, 8), square(2, 3)}, {Issue::FaceWithIslands}, {}},
      {{square(1, 8), square(2, 3), square(0, 9)}, {Issue::FaceWithIslands}, {}},
      {{square(1, 2), square(11, 18), square(12, 13), square(0, 19)},
       {Issue::FaceWithIslands, Issue::OuterLoopIsNotFirst},
       {}},
      {{square(1, 2), square(8, 12), square(0, 9)}, {Issue::IntersectingOriginalLoops, Issue::OuterLoopIsNotFirst}, {}},
      {{square(0, 9), square(1, 3), square(2, 4)}, {Issue::IntersectingOriginalLoops}, {}},
      {{square(0, 9), square(-1, 2)}, {Issue::IntersectingOriginalLoops}, {}},
      {{square(0, 9), square(0, 2)}, {Issue::IntersectingOriginalLoops}, {}},
      {{square(0, 9), square(eps / 2, 2)}, {Issue::OriginalLoopsProximity}, {}},
      {{square(0, 9), square(1, 2), square(2 + eps / 2, 4)}, {Issue::OriginalLoopsProximity}, {}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    for (auto const mode : {TessShapeFactory::GEOMETRY_OR_MESH, TessShapeFactory::SOLIDS_ONLY}) {
      // Built anew for each mode, because prepareFaceLoops rearranges and splits the faces in
      // place.
      Arr<TessFaceDesc> faces = makeFaceSet({test.loops});
      faces[0].setMaterialId(ElementId(7));
      Arr<TessFaceData> data;
      FaceSetStatus status;
      bool hasLoopData;
      Arr<TessellatedBuildIssue> counters = makeIssueCounters();
      Err const err = prepareFaceLoops(mode, faces, data, status, hasLoopData, &counters, nullptr);
      bool const isRefused = test.faces.empty();
      // A refused face stops the build only where solids are demanded; otherwise the call succeeds
      // and the status alone tells that nothing is left.
      EXPECT_EQ(err, isRefused && mode == TessShapeFactory::SOLIDS_ONLY ? ERR_CANCELLED : ERR_SUCCESS);
      EXPECT_EQ(getCountedTypes(counters), test.issues);
      if (isRefused) {
        EXPECT_EQ(status, FSS_NOTHING);
        continue;
      }
      EXPECT_EQ(getLowCorners(faces), test.faces);
      ASSERT_EQ(data.size(), faces.size());
      for (int f = 0; f < faces.size(); ++f) {
        EXPECT_EQ(faces[f].getMaterialId(), 7);
        // Faces split off from one input face name it by its index, here 0, while a face that was
        // not split has -1.
        EXPECT_EQ(data[f].m_sourceFace, faces.size() > 1 ? 0 : -1);
        int const numLoops = faces[f].getBoundary().size();
        ASSERT_EQ(data[f].m_loops.size(), numLoops);
        EXPECT_EQ(data[f].m_loops.size(), numLoops);
        for (int l = 0; l < numLoops; ++l) {
          XYZ pnt;
          // Evaluating the projected corner on the plane has to lead back to the 3D corner, so the
          // loop data must be in the same order as the loops of the face.
          data[f].m_plane->evaluate(data[f].m_loops[l].m_projected[0], pnt);
          EXPECT_TRUE(almostEqual(pnt, faces[f].getBoundary()[l][0]));
          EXPECT_LE(data[f].m_loops[l].m_box[0], data[f].m_loops[l].m_projected[0].u);
        }
      }
    }
  }
}

}
