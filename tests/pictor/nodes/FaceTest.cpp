// Faces and the bodies they form.
#include <gtest/gtest.h>

#include "pictor/nodes/GFilling.h"
#include "pictor/nodes/NodeTools.h"
#include "pictor/nodes/TestBRep.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "pictor/nodes/brep/LoopEdges.h"

namespace {
// z = 1 - u² - v² over the square around the origin.
class Dome : public TestPlaneFace {
 public:
  explicit Dome(bool knowsExtrema) : m_knowsExtrema(knowsExtrema) {}
  bool isPlanar() const override { return false; }
  void evaluate(double const* uv, double* pnt, double (*)[3], double (*)[2][3], double*) const override {
    pnt[0] = uv[0], pnt[1] = uv[1], pnt[2] = 1 - uv[0] * uv[0] - uv[1] * uv[1];
  }
  // The envelope sits off centre, so neither its corners nor its middle hit the top at (0, 0): the
  // middle, (-0.1, 0.05), lies at z = 0.9875, short of the 1 that the box must reach.
  Err getEnvelope(Envelope* out) const override {
    *out = Envelope(UV(-1, -0.9), UV(0.8, 1));
    return ERR_SUCCESS;
  }
  Err findInteriorExtremaInDirections(Arr<double[3]> const& dirs, Arr<Arr<UV>>* minPnts,
                                      Arr<Arr<UV>>* maxPnts) const override {
    // The maximum is filed under the third direction, so callers must ask for at least three. The
    // lists are filled even when the call then returns ERR_FAILURE.
    minPnts->resize(dirs.size());
    maxPnts->resize(dirs.size());
    (*maxPnts)[2].append(UV(0, 0));
    return m_knowsExtrema ? ERR_SUCCESS : ERR_FAILURE;
  }

 private:
  bool m_knowsExtrema;
};
}

TEST(FaceBox, HoldsTheBulgeBetweenTheEdges) {
  for (bool knowsExtrema : {true, false}) {
    Dome const dome(knowsExtrema);
    Outline box;
    ASSERT_EQ(GOutliner::computeOutline(&dome, &box), ERR_SUCCESS);
    EXPECT_GE(box.m_max[2], 1);
    EXPECT_LT(box.m_max[2], 1.05);
  }
}

TEST(FaceIter, PassesOverWhatIsNotWanted) {
  TestBRep body;
  for (int i = 0; i < 4; ++i) {
    body.m_faces.append(i == 1 ? nullptr : new TestPlaneFace);
    if (i != 1) body.m_faces[i]->setTag(i);
  }
  GFace* region = new TestPlaneFace;
  region->setTag(20);
  EXPECT_TRUE(body.m_faces[2]->acquireOneFaceRegion(region));
  // The same region is refused a second time, and its tag 20 turns up just once in the last row
  // below.
  EXPECT_FALSE(body.m_faces[2]->acquireOneFaceRegion(region));
  body.m_faces[3]->setInactive();
  EXPECT_TRUE(body.m_faces[3]->acquireOneFaceRegion(new TestPlaneFace));  // absent with its face

  struct Row {
    bool activeOnly, withRegions;
    std::vector<int> tags;  // -1: a null entry
  };
  // Asking for active faces drops the null entry as well as the inactive face 3. With regions, 20
  // comes right after face 2, which holds it.
  for (Row const& row : {Row{false, false, {0, -1, 2, 3}}, Row{true, false, {0, 2}}, Row{true, true, {0, 2, 20}}}) {
    std::vector<int> tags;
    GFaceIter iter(nullptr, row.activeOnly, row.withRegions);
    EXPECT_TRUE(iter.isDone());
    for (body.initIter(&iter); !iter.isDone(); iter.increment())
      tags.push_back(iter.current() ? iter.current()->getTag() : -1);
    EXPECT_EQ(tags, row.tags);
    // A finished iterator equals a default one, whatever its two flags were.
    EXPECT_TRUE(iter == GFaceIter());
  }
}

TEST(Body, NamesAPointOnIt) {
  TestBRep body;
  XYZ pnt;
  EXPECT_EQ(body.getPntNearGeom(&pnt), ERR_FAILURE);
  body.addBox(XYZ(0, 0, 0), XYZ(3, 2, 1));
  // With face 0 out of play, the point has to come from face 1, the top: it is the middle of that
  // face's first edge, from (0, 0, 1) to (3, 0, 1).
  body.m_faces[0]->setInactive();
  ASSERT_EQ(body.getPntNearGeom(&pnt), ERR_SUCCESS);
  EXPECT_EQ(pnt, XYZ(1.5, 0, 1));
}

TEST(Face, KeepsFacetsUntilTheyAreFreed) {
  TestBRep body;
  body.addBox(XYZ(0, 0, 0), XYZ(3, 2, 1));
  GFace const& face = *body.m_faces[0];
  EXPECT_EQ(face.getFacetedTopology(), nullptr);
  ASSERT_TRUE(face.updateCachedFacets());
  FacetedTopology const* facets = face.getFacetedTopology();
  EXPECT_EQ(facets->numFacets(), 2);
  EXPECT_TRUE(face.updateCachedFacets());
  // Same pointer: a second update keeps the mesh it finds instead of building another.
  EXPECT_EQ(face.getFacetedTopology(), facets);
  face.freeViewSpecificData();
  EXPECT_EQ(face.getViewSpecificData(), nullptr);
}

TEST(Face, HandsItsAttributesOnButNotItsIdentity) {
  TestBRep body;
  body.addBox(XYZ(0, 0, 0), XYZ(3, 2, 1));
  GFace* source = body.m_faces[0];
  source->setTag(5);
  source->setGStyleId(ElementId(6));
  source->setInactive();
  source->setFlag(GF_TWO_SIDED, true);
  source->m_cutType = GFace::CT_Layer;
  source->setEdgesVisibleType(VT_HIDDEN);
  double const along[3] = {0, 1, 0}, from[3] = {1, 1, 0};
  EXPECT_EQ(source->getFillingForWrite()->placeFaceHatching(from, along, 2, true, nullptr, ElementId(9), 0, false),
            ERR_SUCCESS);
  // Setting the type on the face reaches the edges of its loop.
  for (GEdge const* edge : LoopEdges(*source->getFirstGLoop())) EXPECT_EQ(edge->getVisibleType(), VT_HIDDEN);

  TestPlaneFace const copy(static_cast<TestPlaneFace const&>(*source));
  EXPECT_EQ(copy.numLoops(), 0);
  TestPlaneFace target;
  ASSERT_EQ(GNodeAttributeCopier().setFaceAttributes(&target, source), ERR_SUCCESS);
  // The tag and the inactive state belong to the source alone: the target keeps the -1 and the
  // active state it was made with.
  EXPECT_EQ(target.getTag(), -1);
  EXPECT_TRUE(target.isActive());
  for (GFace const* face : {static_cast<GFace const*>(&copy), static_cast<GFace const*>(&target)}) {
    EXPECT_EQ(face->getGStyleId(), ElementId(6));
    EXPECT_TRUE(face->isFlagSet(GF_TWO_SIDED));
    EXPECT_EQ(face->m_cutType, GFace::CT_Layer);
    EXPECT_EQ(face->getEdgesVisibleType(), VT_HIDDEN);
    double origin[3], dir[3], uv[2], scale;
    bool flag;
    ASSERT_EQ(face->getFilling()->getFaceHatchingPlacement(origin, dir, &scale, &flag, uv), ERR_SUCCESS);
    EXPECT_EQ(XYZ(dir), XYZ(0, 1, 0));
    EXPECT_EQ(face->getFilling()->getFillPatternId(), ElementId(9));
  }
  EXPECT_EQ(GNodeAttributeCopier().setFaceAttributes(nullptr, source), ERR_BAD_ARGUMENTS);
}
