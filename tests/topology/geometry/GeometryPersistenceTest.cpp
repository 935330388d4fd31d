/*
 * Stores bodies and groups as bytes, loads them back and checks that the copy has the same faces,
 * edges, flags and links and can still be used. Other tests do damage first: wrong links have to
 * be cut with one report on loading, parameters many turns away are brought back, and bodies that
 * load from damaged data must stand up to use and validation. storeAndLoad makes the round trip,
 * except in the last test, which goes through judgeDamaged.
 */
#include <gtest/gtest.h>

#include "DamagedBodies.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "pictor/nodes/GGroup.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/GeometryPointers.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

template <class Node>
Owner<Node> storeAndLoad(Node const& node) {
  std::vector<uint8_t> bytes;
  void* object = nullptr;
  // A gtest ASSERT returns without a value, which a function with a result cannot do, hence
  // EXPECT. After a failed load object may still be null, so callers assert the result before they
  // use it.
  EXPECT_EQ(storeObject(&node, Node::s_GetARunTimeClass(), &bytes), ERR_SUCCESS);
  EXPECT_EQ(loadObject(bytes, Node::s_GetARunTimeClass(), &object), ERR_SUCCESS);
  return Owner<Node>(static_cast<Node*>(object));
}

double getVolume(Geometry const& geom) {
  double volume = 0;
  // Open bodies are allowed since one of the stored boxes lacks a face.
  EXPECT_EQ(geom.computeVolume(&volume, /*allowOpen=*/true), ERR_SUCCESS);
  return volume;
}

TEST(GeometryPersistenceTest, BodiesComeBackWhole) {
  Owner<Geometry> bodies[] = {makeBox({1, 2, 3}), makeCylinder(), makeBox(), makeBox({4, 4, 1})};
  // Each body brings something of its own: a shared surface and the massing flag, round faces, an
  // inactive face, and a cut in a slab of 4 by 4 by 1.
  bodies[0]->setToIgnoreForMassingCalculations();
  ASSERT_EQ(bodies[0]->shareSurface(getFace(*bodies[0], 3)), ERR_SUCCESS);
  bodies[2]->removeFace(getFace(*bodies[2], 1), /*makeInactive=*/true);
  Owner<CurveLoop> const outline = makePolygonLoop({{1, 1, 5}, {1, 3, 5}, {3, 3, 5}, {3, 1, 5}});
  XYZ down(0, 0, -1);
  ASSERT_EQ(bodies[3]->removeCut(outline.get(), down, getFace(*bodies[3], 1), getFace(*bodies[3], 0),
                                 /*newLoops=*/nullptr, /*fullCheck=*/true, /*faceKey=*/1, /*edgeKey=*/2),
            ERR_SUCCESS);
  for (Owner<Geometry> const& body : bodies) {
    SCOPED_TRACE(&body - bodies);
    DbgReportCapture const reports;
    Owner<Geometry> const loaded = storeAndLoad(*body);
    EXPECT_EQ(reports.count("wrong links"), 0);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(getLoopTags(*loaded), getLoopTags(*body));
    EXPECT_EQ(loaded->m_faces.size(), body->m_faces.size());
    EXPECT_EQ(loaded->allEdgeCount(), body->allEdgeCount());
    EXPECT_EQ(loaded->getNumSharedSurfaces(), body->getNumSharedSurfaces());
    EXPECT_EQ(loaded->ignoreForMassingCalculations(), body->ignoreForMassingCalculations());
    EXPECT_TRUE(validateGeometryPointers(*loaded));
    for (int i = 0; i < body->m_faces.size(); ++i) {
      EXPECT_EQ(loaded->m_faces[i]->m_faceFlags, body->m_faces[i]->m_faceFlags);
      EXPECT_EQ(loaded->m_faces[i]->isActive(), body->m_faces[i]->isActive());
    }
    for (int i = 0; i < body->allEdgeCount(); ++i)
      EXPECT_EQ(loaded->getEdgeList()[i]->m_edgeFlags, body->getEdgeList()[i]->m_edgeFlags);

    double const volume = getVolume(*body);
    // Compared exactly, since loading has to change no number; the turn below brings rounding and
    // needs a tolerance.
    EXPECT_EQ(getVolume(*loaded), volume);
    Trf rotation;
    ASSERT_EQ(rotation.setToRotation(1, XYZ(1, 1, 0)), ERR_SUCCESS);
    EXPECT_EQ(loaded->transform(rotation), ERR_SUCCESS);
    EXPECT_NEAR(getVolume(*loaded), volume, 1e-6);
  }
}

TEST(GeometryPersistenceTest, WrongLinksAreCut) {
  struct {
    char const* name;
    // Spoils one link, given the box, its first edge and its last edge.
    void (*damage)(Geometry& box, Edge& edge, Edge& other);
  } const cases[] = {
      {"face", [](Geometry& box, Edge& edge, Edge&) { edge.m_face[0] = getFace(box, 5); }},
      {"edge behind", [](Geometry&, Edge& edge, Edge& other) { edge.m_next[0] = &other; }},
      {"edge behind, itself", [](Geometry&, Edge& edge, Edge&) { edge.m_next[0] = &edge; }},
      {"edge before", [](Geometry&, Edge& edge, Edge& other) { edge.m_prev[0] = &other; }},
      {"edge before, a loop", [](Geometry& box, Edge& edge, Edge&) { edge.m_prev[1] = getFace(box, 1)->m_pFirstLoop; }},
      {"first edge", [](Geometry& box, Edge&, Edge& other) { getFace(box, 0)->m_pFirstLoop->m_pNext = &other; }},
      {"face of a loop", [](Geometry& box, Edge&, Edge&) { getFace(box, 0)->m_pFirstLoop->m_pFace = getFace(box, 5); }},
      {"surface", [](Geometry& box, Edge&, Edge&) { box.acquireFace(new Face(nullptr, nullptr, nullptr, false)); }},
  };
  for (auto const& [name, damage] : cases) {
    SCOPED_TRACE(name);
    Owner<Geometry> const box = makeBox();
    damage(*box, *box->getEdgeList()[0], *box->getEdgeList()[11]);
    DbgReportCapture const reports;
    Owner<Geometry> const loaded = storeAndLoad(*box);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(reports.count("wrong links"), 1);
    useBody(*loaded);
    (void)storeAndLoad(*loaded);
    // The capture spans both loads. A count still at 1 shows that the first load left a body
    // without wrong links, so the second finds nothing to report.
    EXPECT_EQ(reports.count("wrong links"), 1);
  }
}

int countEdges(Face const& face) {
  int count = 0;
  for (ConstEdgeLoopIter it(&face); !it.isDone(); it.increment()) ++count;
  return count;
}

// The edges of both faces belong to the body: those around the first, and one that only lies on the second.
TEST(GeometryPersistenceTest, FacesBesideTheirBodyKeepTheirEdges) {
  GGroup group;
  Geometry* const box = makeBox().release();
  group.attachSubNode(box);
  Face const* const side = getFace(*box, 0);
  // The copy adds its four edges to box behind the 12 it has, so the Edge made below gets index
  // 16. The order of attaching also fixes the numbers passed to getSubNode.
  group.attachSubNode(side->standAloneCopy(box, nullptr, nullptr, false, false, false, false, -1, -1, -1));
  Face* const bare = side->copy(/*hist=*/nullptr, /*geom=*/nullptr, /*copyEnvelope=*/true, /*geomTakesFace=*/false);
  group.attachSubNode(bare);
  new Edge(box, /*hist=*/nullptr, bare, /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false);
  // The new loop starts at an edge that the box's own loops already use. Loading drops this link
  // and leaves the face without edges in its loop, while the edge made above keeps its link to the
  // face.
  bare->addLoop(/*atFront=*/true, /*withChainEnvelopes=*/false)->m_pNext = box->getEdgeList()[0];  // damaged

  Owner<GGroup> const loaded = storeAndLoad(group);
  ASSERT_TRUE(loaded);
  auto const* const second = static_cast<Face const*>(loaded->getSubNode(2));
  EXPECT_EQ(countEdges(*static_cast<Face const*>(loaded->getSubNode(1))), 4);
  EXPECT_EQ(countEdges(*second), 0);
  EXPECT_EQ(static_cast<Geometry const*>(loaded->getSubNode(0))->getEdgeList()[16]->m_face[0], second);
}

// Facets would follow the edge round and round.
TEST(GeometryPersistenceTest, PointsManyTurnsAwayAreBroughtBack) {
  for (int const turns : {1, 20000}) {
    Owner<Geometry> const sphere = makeSphere();
    // This is a reference, so after the addition it reads the shifted value. One turn is kept as
    // stored; 20000 turns are taken off, which leads back to place.
    double& param = sphere->getEdgeList()[0]->m_pnts[9][1][0];
    double const place = param;
    param += turns * TWO_PI;
    Owner<Geometry> const loaded = storeAndLoad(*sphere);
    ASSERT_TRUE(loaded);
    EXPECT_NEAR(loaded->getEdgeList()[0]->m_pnts[9][1][0], turns == 1 ? param : place, 1e-9);
  }
}

TEST(GeometryPersistenceTest, DamagedBodiesAreRefusedOrJudged) {
  for (Owner<Geometry> const& body : {makeBox(), makeCylinder()})
    judgeDamaged(*body, [](Geometry const& geom) {
      // A body that gets this far has to survive being used. The verdict of validate is dropped,
      // since damage may leave the body valid or not.
      useBody(geom);
      (void)geom.validate(GVT_SOLID);
    });
}

}
