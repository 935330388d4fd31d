// The text files in which polygons are written down by hand: a statement a line, points by their names.
#include <algorithm>
#include <cstdio>
#include <fstream>
#include <string>

#include "basalt/diagnostics/Reports.h"
#include "builders/tessellated/TessShapeFactory.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/GPoint.h"

static char const A_SOURCE[] = "TessShapeUtils";

namespace {

// Both readers take the number at the front of the text and ignore what follows it: "3.7" read as
// an int gives 3.
bool readNumber(AString const& text, double& number) { return std::sscanf(text.c_str(), "%lf", &number) == 1; }
bool readNumber(AString const& text, int& number) { return std::sscanf(text.c_str(), "%d", &number) == 1; }

// Every statement answers whether it was sound. Those that don't concern the wanted output are passed over unread.
class VertexFileReader {
 public:
  // One of the two targets is null, and that decides what facets become: loops in the face set, or
  // closed chains of lines among the nodes.
  VertexFileReader(bool withVertices, Arr<TessFaceDesc>* faceSet, OwnerArr<GNode>* nodes)
      : m_withVertices(withVertices), m_faceSet(faceSet), m_nodes(nodes) {}

  bool readLine(std::string line) {
    // Counted before anything can return, so that the numbers in the reports match the file even
    // after blank lines and comments.
    ++m_line;
    std::replace(line.begin(), line.end(), '\t', ' ');
    AString statement(std::move(line));
    statement.trim();
    // Empty statements have to end here, because readStatement looks at tokens[0] at once.
    if (statement.isEmpty() || statement.str().starts_with("//")) return true;
    return readStatement(statement.split());
  }

 private:
  using Tokens = Arr<AString>;  // the keyword first

  bool readStatement(Tokens const& tokens) {
    AString const& keyword = tokens[0];
    if (keyword == "point") return readPoint(tokens);
    if (keyword == "pointCombi") return readPointCombi(tokens);
    if (keyword == "facet") return readFacet(tokens);
    // The null test also protects addLines, which appends to m_nodes without asking. An undefined
    // name in a skipped polyline goes unreported.
    if (keyword == "polyline") return !m_nodes || readPolyline(tokens);
    if (keyword == "vertexAsVertex" || keyword == "vertexAsCircle")
      return !m_withVertices || !m_nodes || readVertices(tokens);
    if (keyword == "vertexSize") return readVertexSize(tokens);
    if (keyword == "vertexCircleParam") return readVertexCircleParam(tokens);
    return A_FAIL(false, 8, "Vertex file is in unexpected format - see line %d", m_line);
  }

  // --- Points

  bool readPoint(Tokens const& tokens) {
    XYZ pnt;
    if (tokens.size() != 5 || !readNumber(tokens[2], pnt.x) || !readNumber(tokens[3], pnt.y) ||
        !readNumber(tokens[4], pnt.z))
      return A_FAIL(false, 8, "'Point' description in facet file is in unexpected format - see line %d", m_line);
    // emplace leaves an existing entry alone and says so in second, so a point statement can't
    // redefine a name, not even one made by pointCombi.
    if (m_points.emplace(tokens[1], pnt).second) return true;
    return A_FAIL(false, 8, "The same 'point' in facet file has multiple declarations - see point '%s' in line %d",
                  tokens[1].c_str(), m_line);
  }

  bool readPointCombi(Tokens const& tokens) {
    // Keyword and new name, then pairs of point and coefficient, so the count is even and at least
    // 4. "pointCombi m a 0.5 b 0.5" has 6 tokens and makes m the midpoint of a and b.
    if (tokens.size() < 4 || tokens.size() % 2 != 0)
      return A_FAIL(false, 8, "Wrong number of parameters in 'pointCombi' declaration in facet file in line %d",
                    m_line);
    XYZ sum;
    for (int i = 2; i < tokens.size(); i += 2) {
      AString const &name = tokens[i], &coefficientText = tokens[i + 1];
      auto const found = m_points.find(name);
      if (found == m_points.end())
        return A_FAIL(false, 8, "The point '%s' used in 'pointCombi' has not been declared yet - see line %d",
                      name.c_str(), m_line);
      double coefficient;
      if (!readNumber(coefficientText, coefficient))
        return A_FAIL(false, 8, "The coefficient '%s' of point '%s' in 'pointCombi' is in wrong format - see line %d",
                      coefficientText.c_str(), name.c_str(), m_line);
      sum = sum + coefficient * found->second;
    }
    // Assigned, not emplaced, so that a name may be used again, even by a sum that reads its old
    // value: with a at (1, 0, 0), "pointCombi a a 2" moves a to (2, 0, 0). Facets read earlier
    // hold copies and stay where they were.
    m_points[tokens[1]] = sum;
    return true;
  }

  // The points that the statement names. Answers the first name without a point; null: all have one.
  AString const* findPoints(Tokens const& tokens, Arr<XYZ>& points) const {
    // Starts at 1 to skip the keyword. The pointer answered for a missing name points into tokens
    // and is good as long as they live; the points found before it stay in the array.
    for (int i = 1; i < tokens.size(); ++i) {
      auto const found = m_points.find(tokens[i]);
      if (found == m_points.end()) return &tokens[i];
      points.append(found->second);
    }
    return nullptr;
  }

  // --- Polygons and polylines

  bool readFacet(Tokens const& tokens) {
    // The keyword and at least three points.
    if (tokens.size() < 4)
      return A_FAIL(false, 8, "'Facet' description in facet file with too few points - see line %d", m_line);
    Arr<XYZ> points;
    if (AString const* const name = findPoints(tokens, points))
      return A_FAIL(false, 8,
                    "'Facet' description in vertex file refers to an undefined point - see line %d and point '%s'",
                    m_line, name->c_str());
    if (m_faceSet) {
      m_faceSet->extend().getBoundaryFW().append(std::move(points));
    } else {
      // The first point is repeated so that addLines closes the loop: a, b, c becomes a, b, c, a
      // and gives three lines. It is copied beforehand because append may move the storage that
      // points[0] refers to.
      points.append(XYZ(points[0]));
      addLines(points);
    }
    return true;
  }

  bool readPolyline(Tokens const& tokens) {
    // The keyword and at least two points. Unlike a facet, the chain isn't closed.
    if (tokens.size() < 3)
      return A_FAIL(false, 8, "'polyline' description in vertex file with too few points - see line %d", m_line);
    Arr<XYZ> points;
    if (AString const* const name = findPoints(tokens, points))
      return A_FAIL(false, 8,
                    "'polyline' description in vertex file refers to an undefined point - see line %d and point '%s'",
                    m_line, name->c_str());
    addLines(points);
    return true;
  }

  void addLines(Arr<XYZ> const& points) {
    // From n points come n - 1 lines. Callers make sure that m_nodes is set.
    for (int i = 1; i < points.size(); ++i) m_nodes->append(new GLine(true, points[i - 1], points[i], m_nextNode++));
  }

  // --- Marked vertices

  bool readVertices(Tokens const& tokens) {
    if (tokens.size() < 2)
      return A_FAIL(false, 8,
                    "'vertexAsVertex' or 'vertexAsCircle' statement in vertex file with too few points - see line %d",
                    m_line);
    Arr<XYZ> points;
    if (AString const* const name = findPoints(tokens, points))
      return A_FAIL(
          false, 8,
          "'vertexAsCircle' statement in vertex file refers to an undefined point - see line %d and point '%s'", m_line,
          name->c_str());
    bool const asCircle = tokens[0] == "vertexAsCircle";
    // Size and circle settings are those in force at this line of the file; a later vertexSize or
    // vertexCircleParam changes just the marks that follow it.
    for (XYZ const& pnt : points) {
      if (asCircle)
        m_nodes->append(new GArc(pnt, m_circleNormal, m_circleReference, m_circleRadius, m_nextNode++));
      else
        addVertex(pnt);
    }
    return true;
  }

  void addVertex(XYZ const& pnt) {
    Owner<GPoint> vertex(new GPoint(pnt));
    vertex->setTag(m_nextNode++);
    vertex->m_size = m_vertexSize;
    m_nodes->append(std::move(vertex));
  }

  // Read even when no vertices are wanted, so a malformed size makes the whole reading fail in
  // that case too.
  bool readVertexSize(Tokens const& tokens) {
    if (tokens.size() != 2)
      return A_FAIL(false, 8, "'vertexSize' statement in vertex file with wrong number of parameters - see line %d",
                    m_line);
    int size;
    // The order of the tests matters: size has no value until readNumber has succeeded.
    if (!readNumber(tokens[1], size) || size <= 0)
      return A_FAIL(false, 8, "The size in 'vertexSize' is in wrong format or has a wrong value ('%s' - see line %d",
                    tokens[1].c_str(), m_line);
    m_vertexSize = size;
    return true;
  }

  // The point, taken as a vector, is the normal of the circles, and its length their radius.
  bool readVertexCircleParam(Tokens const& tokens) {
    if (tokens.size() != 2)
      return A_FAIL(false, 8,
                    "'vertexCircleParam' statement in vertex file with wrong number of parameters - see line %d",
                    m_line);
    AString const& name = tokens[1];
    auto const found = m_points.find(name);
    if (found == m_points.end())
      return A_FAIL(
          false, 8,
          "'vertexCircleParam' statement in vertex file refers to an undefined point - see line %d and point '%s'",
          m_line, name.c_str());
    XYZ normal;
    double radius;
    // vecUnit answers true on failure, so radius is compared after it has been set. A point at (0,
    // 0, 2) gives the normal (0, 0, 1) and the radius 2; one too close to the origin has no usable
    // direction.
    if (vecUnit(found->second, normal, &radius) || radius < TessEpsCntrl().getVertexEps())
      return A_FAIL(
          false, 8,
          "'vertexCircleParam statement in vertex file is trying to use an unsuitable vertex to define circle "
          "radius and orientation - see line %d and point '%s'",
          m_line, name.c_str());
    m_circleRadius = radius;
    m_circleNormal = normal;
    // The reference has to be perpendicular to the normal, and crossing with a nearly parallel
    // axis would give almost nothing. If |x| is at most 0.7, the product with the x axis is at
    // least 0.71 long; if it is more, |y| stays below 0.72 and the y axis serves as well. The
    // normal (0, 0, 1) gives (0, 1, 0).
    bool const isNearX = std::abs(normal.x) > 0.7;
    vecCross(normal, isNearX ? XYZ(0, 1, 0) : XYZ(1, 0, 0), m_circleReference);
    (void)m_circleReference.unit();  // far from zero
    return true;
  }

  bool const m_withVertices;
  Arr<TessFaceDesc>* const m_faceSet;
  OwnerArr<GNode>* const m_nodes;
  crs::Map<AString, XYZ> m_points;
  int m_line = 0;  // all lines count
  // Shared by lines, circles and vertices, so that no two nodes of one reading get the same
  // number.
  int m_nextNode = 1;
  int m_vertexSize = GPoint().m_size;
  double m_circleRadius = 0.5;
  // Until a vertexCircleParam is read, circles lie parallel to the xy plane. Normal and reference
  // must change together to stay perpendicular.
  XYZ m_circleNormal = XYZ(0, 0, 1);
  XYZ m_circleReference = XYZ(1, 0, 0);
};

}

// Stops at the first unsound statement; what the lines before it gave stays in the output.
Err TessShapeFactory::dbgReadFaceSetOrCurvesFromVertexFile(AString const& fileName, bool withVertices,
                                                           Arr<TessFaceDesc>* faceSet, OwnerArr<GNode>* nodes) {
  // The negations turn the pointers into truth values: they are equal when both targets are given
  // or neither is, and exactly one is wanted.
  if (!faceSet == !nodes)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments - what exactly are we trying to read?");
  // Cleared before the name is checked, so that an empty name doesn't leave old content behind.
  if (faceSet) faceSet->clear();
  if (nodes) nodes->clear();
  if (fileName.isEmpty()) return A_FAIL(ERR_NONE_FOUND, 8, "Abused by bad arguments - empty file name");

  std::ifstream file(fileName.str());
  VertexFileReader reader(withVertices, faceSet, nodes);
  // getline empties the string before filling it, so it can be used again after the move.
  for (std::string line; std::getline(file, line);)
    if (!reader.readLine(std::move(line))) return ERR_FAILURE;
  // Reading stops at the end only, unless there is no such file or it can't be read.
  return file.eof() ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 8, "Cannot open file with facets");
}
