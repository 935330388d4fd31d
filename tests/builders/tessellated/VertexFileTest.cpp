/*
 * Writes small vertex files to a temporary path and checks what TessShapeFactory makes of them. A
 * test first calls write(), then readFaces() or readNodes(), which parse the same file into
 * m_faces or m_nodes, so both views of one input can be compared. The inputs range from
 * well-formed statements through single faults and missing files to damaged text, where just the
 * agreement of the two readings is checked.
 */
#include <gtest/gtest.h>

#include "DamagedInput.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/system/AFile.h"
#include "basalt/system/FileNames.h"
#include "builders/tessellated/TessShapeFactory.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/nodes/GPoint.h"

namespace {

class VertexFileTest : public testing::Test {
 protected:
  // GoogleTest builds a fixture for each test, so each has its own m_path and removes that file at
  // its end, passed or failed.
  ~VertexFileTest() override { FileUtil::deleteFile(m_path); }

  // A failing ASSERT leaves this helper but not the calling test, which then reads whatever is at
  // m_path. The file is closed here because the reader opens it anew by its path.
  void write(std::string const& text) {
    AFile file;
    ASSERT_EQ(file.open(m_path, AFile::CREATE), ERR_SUCCESS);
    ASSERT_EQ(file.write(text.data(), text.size()), ERR_SUCCESS);
    ASSERT_EQ(file.close(), ERR_SUCCESS);
  }
  // The reader fills one output and wants the other null; which one is given decides whether a
  // facet becomes a face or lines.
  Err readFaces() { return TessShapeFactory::dbgReadFaceSetOrCurvesFromVertexFile(m_path, true, &m_faces, nullptr); }
  Err readNodes(bool withVertices = true) {
    return TessShapeFactory::dbgReadFaceSetOrCurvesFromVertexFile(m_path, withVertices, nullptr, &m_nodes);
  }

  AString const m_path = FileUtil::GenerateNameForNewTempFile(AutoName::tempDirectory(), "vertices");
  Arr<TessFaceDesc> m_faces;
  OwnerArr<GNode> m_nodes;
};

std::string const POINTS = "point A 0 0 0\npoint B\t2 0 0\r\n  point C 0 2e0 0  \n";

// M becomes 0.5 A + 0.5 B = (1, 0, 0). The second pointCombi redefines C as twice itself, (0, 4,
// 0), so a combination may reuse a declared name, which a plain point may not.
TEST_F(VertexFileTest, FacetsBecomeFacesOrLines) {
  write("// Größe\n\n" + POINTS + "pointCombi M A 0.5 B 0.5\npointCombi C C 2\nfacet A M C\npolyline A B nowhere");
  ASSERT_EQ(readFaces(), ERR_SUCCESS);  // polylines are passed over
  ASSERT_EQ(m_faces.size(), 1);
  ASSERT_EQ(m_faces[0].getBoundary().size(), 1);
  Arr<XYZ> const& loop = m_faces[0].getBoundary()[0];
  ASSERT_EQ(loop.size(), 3);
  EXPECT_EQ(loop[1], XYZ(1, 0, 0));
  EXPECT_EQ(loop[2], XYZ(0, 4, 0));

  // Now the polyline counts, and its undeclared point ends the reading. The facet before it has
  // already given the lines A-M, M-C and C-A, the last one closing the loop.
  EXPECT_EQ(readNodes(), ERR_FAILURE);
  ASSERT_EQ(m_nodes.size(), 3);  // what was read before the fault
  XYZ from, to;
  static_cast<GCurve const*>(m_nodes[2])->getEnds(from, to);
  EXPECT_EQ(from, XYZ(0, 4, 0));
  EXPECT_EQ(to, XYZ(0, 0, 0));
  EXPECT_EQ(m_nodes[2]->getTag(), 3);
}

// Nodes come in the order of their statements: points for A and B at 0 and 1, circles at 2 to 4,
// then two polyline pieces, 7 in all. Tags count from 1, so node 1 has tag 2.
TEST_F(VertexFileTest, VerticesAreMarkedAsSet) {
  write(POINTS +
        "point up 0 0 2\npoint back -3 0 0\nvertexSize 3\nvertexAsVertex A B\nvertexAsCircle A\n"
        "vertexCircleParam up\nvertexAsCircle A\nvertexCircleParam back\nvertexAsCircle B\npolyline A B C\n");
  ASSERT_EQ(readNodes(), ERR_SUCCESS);
  ASSERT_EQ(m_nodes.size(), 7);
  auto const* const vertex = dynamic_cast<GPoint const*>(m_nodes[1]);
  ASSERT_TRUE(vertex);
  EXPECT_EQ(vertex->m_pnt, XYZ(2, 0, 0));
  EXPECT_EQ(vertex->m_size, 3);
  EXPECT_EQ(vertex->getTag(), 2);

  // A circle takes the vertexCircleParam in force at its statement: the length gives the radius,
  // the direction the normal. So "back" at (-3, 0, 0) gives radius 3 and normal (-1, 0, 0). Node 2
  // comes before such a statement and shows the defaults, which vertexSize 3 leaves alone.
  struct {
    int node;
    double radius;
    XYZ normal, reference;
  } const circles[] = {{2, 0.5, {0, 0, 1}, {1, 0, 0}}, {3, 2, {0, 0, 1}, {0, 1, 0}}, {4, 3, {-1, 0, 0}, {0, 0, -1}}};
  for (auto const& c : circles) {
    auto const* const circle = dynamic_cast<GArc const*>(m_nodes[c.node]);
    ASSERT_TRUE(circle);
    XYZ x, normal;
    circle->getVecs(x, nullptr, normal, nullptr);
    EXPECT_DOUBLE_EQ(circle->getRadius(), c.radius);
    EXPECT_TRUE(almostEqual(normal, c.normal));
    EXPECT_TRUE(almostEqual(x, c.reference));
  }

  // Just the lines A-B and B-C remain. The count also shows that the seven earlier nodes are
  // replaced, not added to.
  ASSERT_EQ(readNodes(/*withVertices=*/false), ERR_SUCCESS);
  EXPECT_EQ(m_nodes.size(), 2);
}

TEST_F(VertexFileTest, FaultsAreReportedWithTheirLine) {
  struct {
    char const *statement, *message;
  } const cases[] = {
      {"point D 1 2", "'Point' description in facet file is in unexpected format - see line 5"},
      {"point D 1 2 z", "'Point' description in facet file is in unexpected format - see line 5"},
      {"point A 1 2 3", "multiple declarations - see point 'A' in line 5"},
      {"pointCombi M A", "Wrong number of parameters in 'pointCombi' declaration in facet file in line 5"},
      {"pointCombi M D 1", "The point 'D' used in 'pointCombi' has not been declared yet - see line 5"},
      {"pointCombi M A x", "The coefficient 'x' of point 'A' in 'pointCombi' is in wrong format - see line 5"},
      {"facet A B", "too few points - see line 5"},
      {"facet A B D", "undefined point - see line 5 and point 'D'"},
      {"polyline A", "'polyline' description in vertex file with too few points - see line 5"},
      {"vertexAsVertex", "statement in vertex file with too few points - see line 5"},
      {"vertexAsVertex D", "'vertexAsCircle' statement in vertex file refers to an undefined point - see line 5"},
      {"vertexSize 1 2", "wrong number of parameters - see line 5"},
      {"vertexSize 0", "wrong value ('0' - see line 5"},
      {"vertexCircleParam A", "unsuitable vertex to define circle radius and orientation - see line 5 and point 'A'"},
      {"Facet A B C", "Vertex file is in unexpected format - see line 5"},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.statement);
    write(POINTS + "// a comment\n" + c.statement + "\nfacet A B C");
    DbgReportCapture const reports;
    EXPECT_EQ(readNodes(), ERR_FAILURE);
    EXPECT_EQ(reports.count(c.message), 1);
    EXPECT_TRUE(m_nodes.empty());
  }
}

TEST_F(VertexFileTest, SomethingMustBeReadable) {
  auto const read = TessShapeFactory::dbgReadFaceSetOrCurvesFromVertexFile;
  // An entry put in beforehand shows that a failed read still empties its output.
  m_faces.extend();
  EXPECT_EQ(readFaces(), ERR_FAILURE);  // no such file
  EXPECT_TRUE(m_faces.empty());
  EXPECT_EQ(read(AutoName::tempDirectory(), false, &m_faces, nullptr), ERR_FAILURE);
  EXPECT_EQ(read("", false, &m_faces, nullptr), ERR_NONE_FOUND);
  // One output must be given, neither none nor both. As no file exists yet, this error instead of
  // ERR_FAILURE shows that the arguments are checked before the file is opened.
  EXPECT_EQ(read(m_path, false, nullptr, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(read(m_path, false, &m_faces, &m_nodes), ERR_BAD_ARGUMENTS);
  write("");
  EXPECT_EQ(readFaces(), ERR_SUCCESS);
}

TEST_F(VertexFileTest, DamagedFilesAreRefusedOrRead) {
  std::string const sound = POINTS +
                            "pointCombi M A 0.5 B 0.5\nfacet A M C\npolyline A B C\nvertexSize 3\nvertexAsVertex A B\n"
                            "vertexCircleParam B\nvertexAsCircle A\n";
  DbgReportCapture const reports;
  InputDamager damage;
  for (int i = getNumDamagedInputs(); i > 0; --i) {
    write(damage(sound));
    bool const isRead = readNodes() == ERR_SUCCESS;
    // Reading faces passes over polylines, so it may succeed where reading nodes fails, but not
    // the other way round.
    EXPECT_TRUE(!isRead || readFaces() == ERR_SUCCESS);  // it reads less
  }
}

}
