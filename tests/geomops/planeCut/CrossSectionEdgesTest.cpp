/*
 * Cuts sample bodies with planes and checks the edges in which their faces meet the plane.
 * cutFaces runs all faces of a body through one SamplePlaneCut, checks each edge at its middle and
 * returns the sums that the table of cases expects. Two more tests hand over cut points or inner
 * vertices themselves, for a face that touches itself and for a circle that crosses no edge. The
 * part of the body behind the plane, against its normal, is the one that counts, which decides
 * what a plane through a face or a vertex yields.
 */
#include "geomops/planeCut/CrossSectionEdges.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "geomops/planeCut/SamplePlaneCut.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"

namespace {

// Sums over the edges of one cut, with those that are true arcs counted separately.
struct Sections {
  int m_num = 0, m_numArcs = 0;
  double m_length = 0;
};

// The section edges of all faces. They have to lie on both surfaces and to run along N x n.
Sections cutFaces(Geometry const& body, XYZ const& normal, XYZ const& origin) {
  SamplePlaneCut cut(body, normal, origin);
  Arr<Edge*> edges;
  // One list takes the edges of all faces, so an edge that two neighbours both reported would be
  // counted twice in the sums.
  for (int i = 0; i < body.m_faces.size(); ++i) EXPECT_EQ(cut.cutFace(getFace(body, i), &edges), ERR_SUCCESS);
  Sections sections;
  for (Edge* edge : edges) {
    ++sections.m_num;
    sections.m_numArcs += edge->is3DArc();
    sections.m_length += edge->approxLength();
    EXPECT_EQ(edge->getFace(0), cut.m_ctx.m_cutFace);
    EXPECT_FALSE(edge->isFlipped());
    XYZ pnt, deriv, onFace, faceNormal, expected;
    EdgePnt edgePnt;
    // Halfway along, the uv of side 1 has to lead to the same place on the body's face as the edge
    // itself does in space.
    EXPECT_EQ(edge->evalUV(0.5, &edgePnt), ERR_SUCCESS);
    EXPECT_EQ(edge->evalxyz(0.5, pnt, deriv, nullptr), ERR_SUCCESS);
    edge->getFace(1)->evaluate(edgePnt[1], onFace, nullptr, nullptr, faceNormal);
    EXPECT_LT(vecDist(pnt, onFace), 1e-3);
    // The order of the factors fixes the direction, so an edge that ran backwards would give a
    // negative product.
    vecCross(cut.m_ctx.m_normal, faceNormal, expected);
    EXPECT_GT(vecDot(deriv, expected), 0);
  }
  return sections;
}

}

TEST(CrossSectionEdges, FollowTheFacesInThePlane) {
  Owner<Geometry> const box = makeBox(), cylinder = makeCylinder(1, 4), cone = makeCone(), sphere = makeSphere(),
                        torus = makeTorus();
  // Three teeth upwards.
  Owner<Geometry> const comb =
      makeSheet({{{0, 0}, {5, 0}, {5, 2}, {4, 2}, {4, 1}, {3, 1}, {3, 2}, {2, 2}, {2, 1}, {1, 1}, {1, 2}, {0, 2}}});
  // The notch ends in the vertex (2, 1), which a plane at y = 1 just touches.
  Owner<Geometry> const notched = makeSheet({{{0, 0}, {4, 0}, {4, 2}, {2, 1}, {0, 2}}});
  // A roof between two others: its ridge runs at a height of 1 from (0, 0) to (2, 0), where the front wall rises.
  Owner<Geometry> const roof =
      makePolyhedron({{0, 0, 0}, {4, 0, 0}, {4, 0, 2}, {2, 0, 2}, {2, 0, 1}, {0, 0, 1}, {2, 1, 0}, {0, 1, 0}},
                     {{{0, 1, 2, 3, 4, 5}}, {{5, 4, 6, 7}}});
  struct Case {
    char const* name;
    Geometry const* body;
    XYZ normal, origin;
    int num, numArcs;
    // Full circles come as two arcs. The sphere at a height of 0.6 has the radius 0.8 there and so
    // the length 1.6 * PI. Its oblique plane passes the centre at 0.9 / sqrt(14) = 0.2405, which
    // leaves a radius of 0.9706 and a length of 6.0988.
    double length;
  };
  // At y = 1 the whole base of the comb lies below the plane, so 3 teeth and 2 gaps give 5 edges,
  // while the opposite normal leaves the 3 teeth. The vertex of the notch splits the section of
  // the part above it into 2 edges, but not that of the part below. At y = 0.5 the cylinder has
  // two lines of 4 and two chords of 2 * sqrt(1 - 0.25) = sqrt(3).
  Case const cases[] = {
      {"box", box.get(), {0, 0, 1}, {0, 0, 0.5}, 4, 0, 4},
      {"corner of a box", box.get(), {1, 1, 1}, {0.5, 0, 0}, 3, 0, 3 * std::sqrt(0.5)},
      {"box below its top", box.get(), {0, 0, 1}, {0, 0, 1}, 4, 0, 4},
      {"box above its top", box.get(), {0, 0, -1}, {0, 0, 1}, 0, 0, 0},
      {"box along a diagonal", box.get(), {1, -1, 0}, {0, 0, 0}, 4, 0, 2 + 2 * std::sqrt(2)},
      {"roof at its ridge", roof.get(), {0, 0, 1}, {0, 0, 1}, 1, 0, 2},
      {"comb", comb.get(), {0, 1, 0}, {0, 1.5, 0}, 3, 0, 3},
      {"comb, other half", comb.get(), {0, -1, 0}, {0, 1.5, 0}, 3, 0, 3},
      {"below the teeth", comb.get(), {0, 1, 0}, {0, 1, 0}, 5, 0, 5},
      {"teeth alone", comb.get(), {0, -1, 0}, {0, 1, 0}, 3, 0, 3},
      {"below a notch", notched.get(), {0, 1, 0}, {0, 1, 0}, 1, 0, 4},
      {"both sides of a notch", notched.get(), {0, -1, 0}, {0, 1, 0}, 2, 0, 4},
      {"cylinder across its axis", cylinder.get(), {0, 0, 1}, {0, 0, 2}, 2, 2, TWO_PI},
      {"cylinder along its axis", cylinder.get(), {0, 1, 0}, {0, 0.5, 0}, 4, 0, 8 + 2 * std::sqrt(3)},
      {"cylinder through its seams", cylinder.get(), {0, 1, 0}, {0, 0, 0}, 4, 0, 12},
      {"cylinder obliquely", cylinder.get(), {1, 0, 1}, {0, 0, 2}, 2, 0, 7.6404},
      {"cone", cone.get(), {0, 0, 1}, {0, 0, 0.5}, 2, 2, PI},
      {"sphere", sphere.get(), {0, 0, 1}, {0, 0, 0.6}, 2, 2, 1.6 * PI},
      {"sphere obliquely", sphere.get(), {1, 2, 3}, {0, 0, 0.3}, 2, 0, 6.0988},
      {"torus", torus.get(), {0, 0, 1}, {0, 0, 0}, 4, 4, 8 * PI},
      {"torus beside its axis", torus.get(), {1, 0, 0}, {0.2, 0, 0}, 4, 0, 12.606},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    Sections const sections = cutFaces(*c.body, c.normal, c.origin);
    EXPECT_EQ(sections.m_num, c.num);
    EXPECT_EQ(sections.m_numArcs, c.numArcs);
    // The tolerance is relative, so a plane that yields no edges has to give a length of exactly
    // 0.
    EXPECT_NEAR(sections.m_length, c.length, 0.01 * c.length);
  }
}

// Between two sections the boundary of the face comes to their vertex twice, so that four points lie there in any order.
TEST(CrossSectionEdges, MeetWhereTheFaceTouchesItself) {
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {2, 0}, {2, 2}, {0, 2}}});
  SamplePlaneCut cut(*sheet, {0, 1, 0}, {0, 1, 0});
  Face* const face = getOrMakeNewFace(&cut.m_ctx, getFace(*sheet, 0));
  // Each order starts with 0, ends with 1 and shuffles the four values between them, whose points
  // share one place. The edges have to cover the way from 0 to 2 once in all three.
  for (std::vector<int> const& segEnds : {std::vector{0, 0, 0, 1, 1, 1}, {0, 1, 1, 0, 0, 1}, {0, 0, 1, 0, 1, 1}}) {
    Arr<UVCutPoint> points;
    // Integer division gives the places 0, 1, 1, 1, 1 and 2.
    for (int i = 0; i < 6; ++i) points.append({UV((i + 3) / 4, 0), UV(1, 0), segEnds[i]});
    Arr<Edge*> edges;
    EXPECT_EQ(makeCrossSectionEdges(face, &points, &cut.m_ctx, &edges, &cut.m_options), ERR_SUCCESS);
    double length = 0;
    for (Edge const* edge : edges) length += edge->approxLength();
    EXPECT_NEAR(length, 2, 1e-9);
  }
}

// A circle inside one face has no cut points. The surface names its lowest and highest point.
TEST(CrossSectionEdges, CloseThroughInnerVertices) {
  Owner<Geometry> const sphere = makeSphere();
  // The circle has the radius sqrt(1 - 0.36) = 0.8, hence the length 1.6 * PI below.
  SamplePlaneCut cut(*sphere, {0, 1, 0}, {0, 0.6, 0});
  Face* const face = getOrMakeNewFace(&cut.m_ctx, getFace(*sphere, 0));
  Arr<double[2]> uvs, dirs;
  ASSERT_TRUE(face->getSurface()->addInnerVerticesForCutting(cut.m_ctx.m_plane.get(), uvs, dirs));

  Arr<CutPoint> cutPoints;
  Arr<UVCutPoint> sectionPoints;
  Arr<Edge*> edges;
  // Everything is captured by reference, so the second call sees the edges of the first one and
  // the changed uvs.
  auto const makeEdges = [&] {
    return makeCrossSectionEdgesForFace(face, &cutPoints, &cut.m_ctx, &sectionPoints, &edges, &uvs, &dirs,
                                        &cut.m_options);
  };
  ASSERT_EQ(makeEdges(), ERR_SUCCESS);
  ASSERT_EQ(edges.size(), 2);
  EXPECT_NEAR(edges[0]->approxLength() + edges[1]->approxLength(), 1.6 * PI, 0.02);

  // Points through which an edge passes add nothing.
  for (int i : {0, 1}) {
    EdgePnt middle;
    ASSERT_EQ(edges[i]->evalUV(0.5, &middle), ERR_SUCCESS);
    // Side 1 belongs to the sphere's face, so each vertex now lies on the middle of an edge that
    // exists already.
    std::copy_n(middle[1], 2, uvs[i]);
  }
  EXPECT_EQ(makeEdges(), ERR_SUCCESS);
  EXPECT_EQ(edges.size(), 2);
}
