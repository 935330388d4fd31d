// The drawings of docs/how-it-works.md.
#include <cmath>
#include <initializer_list>
#include <stdexcept>
#include <utility>
#include <vector>

#include "Drawing.h"
#include "basalt/Vectors.h"
#include "booleans/solid/BooleanSolids.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/offsets/OffsetBoundaryHelper.h"
#include "geomops/shells/GeometryServices.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
// Of length 1 and at right angles to the direction to the viewer in draw, as 2 * 1 - 1 * 2 = 0.
// Bodies shifted along it thus stand side by side at the same depth.
static XYZ const TO_THE_RIGHT(2 / std::sqrt(5), 1 / std::sqrt(5), 0);  // on the page

static void require(Err err) {
  if (err) throw std::runtime_error("A sketch failed with error " + std::to_string(err));
}

// --- Bodies

static void extrude(Geometry& body, CurveLoop& outline, double height) {
  // Numbers the curves from 1, whatever tags they had, so that each side face comes from an id of
  // its own.
  for (int i = 0; i < outline.numCurves(); ++i) outline.getCurves()[i]->setTag(i + 1);
  require(body.extrudeCurveLoop(&outline, Z, height, /*bottomType=*/-1, /*topType=*/-1, /*capKey=*/1, /*edgeKey=*/1,
                                ElementId(), ElementId()));
}

// The corners have to run counter-clockwise as seen from above, since the body grows along z from
// them.
static void makePlate(Geometry& body, std::vector<XYZ> const& corners, double height) {
  CurveLoop outline(/*open=*/false);
  for (std::size_t i = 0; i < corners.size(); ++i)
    outline.append(new GLine(corners[i], corners[(i + 1) % corners.size()]));
  extrude(body, outline, height);
}

static void makeBlock(Geometry& body, XYZ const& corner) {
  makePlate(body, {corner, corner + 4 * X, corner + 4 * X + 4 * Y, corner + 4 * Y}, /*height=*/2);
}

static Owner<Geometry> makeCylinder(XYZ const& foot, double height) {
  // Two half circles make up the loop. The seams that they leave on the round wall are hidden
  // below.
  double const halves[][2] = {{0, PI}, {PI, TWO_PI}};
  CurveLoop outline(/*open=*/false);
  for (double const(&half)[2] : halves) outline.append(new GArc(foot, /*radius=*/1, X, Y, half));
  Owner<Geometry> cylinder(new Geometry(TessEpsCntrl()));
  extrude(*cylinder, outline, height);
  hideEdgesBetweenTangentFaces(cylinder.get(), /*edgeTags=*/nullptr, TENTH_DEGREE);
  return cylinder;
}

// The tool is copied and stays whole, so drawBoolean can still show the cylinder afterwards.
static void subtract(Geometry& body, Geometry const& tool) {
  require(booleanSolidsCopySecondOperand(&body, &tool, BtDifference, BooleanOptionsCopy(), /*bGeom0Inverted=*/false,
                                         /*bGeom1Inverted=*/false));
}

// --- Drawings

static void add(GGroup& model, Owner<GNode> node) {
  // writeDrawing casts each subnode of the model to a GRep, so each node is wrapped in one.
  auto* const rep = new GRep;
  rep->attachSubNode(node.release());
  model.attachSubNode(rep);
}

static void draw(GGroup const& model, std::string const& path, int width, int height) {
  // 7.56 is 1 + 4 + 2.56, the squared length of the vector, so the result has length 1.
  XYZ const towardsViewer = XYZ(1, -2, 1.6) * (1 / std::sqrt(7.56));
  XYZ up;
  vecCross(towardsViewer, TO_THE_RIGHT, up);
  // Puts the origin of the model 300 dots from the left and 700 above the lower edge of the page,
  // which is at -height. For a height of 2700 that is y = -2000.
  double const origin[] = {300, 700. - height};
  writeDrawing(path, model, GView::makeParallel(TO_THE_RIGHT, up, XYZ(), /*s=*/500, origin), width, height);
}

// Beside the edge, on the face, in the direction in which the loop runs.
static Owner<GPolyLine> makeArrow(Edge const& edge, Face const& face) {
  constexpr double GAP = 0.2, HEAD = 0.15;
  Arr<XYZ> pnts;
  XYZ pnt, along, normal, inwards;
  // One normal serves for the whole arrow, so the face has to be flat.
  face.evaluate(UV(), pnt, /*d1=*/nullptr, /*d2=*/nullptr, normal);
  // Gives 15 points from 0.15 to 0.85, which leaves both ends of the edge free. The limit of 0.86
  // allows for rounding in the sum.
  for (double t = 0.15; t < 0.86; t += 0.05) {
    // The face is passed because the two faces at an edge run along it in opposite directions.
    require(edge.evalxyz(t, &face, pnt, along, /*d2=*/nullptr));
    require(along.unit());
    // With the normal towards the viewer, this is the left of the direction of travel, where the
    // face lies.
    vecCross(normal, along, inwards);
    pnts.append(pnt + GAP * inwards);
  }
  // A single barb is the head. It uses the direction left over from the last point of the loop.
  pnts.append(pnts.back() - HEAD * along + HEAD / 2 * inwards);
  Owner<GPolyLine> arrow(new GPolyLine);
  arrow->setCoord(pnts);
  return arrow;
}

static void drawLoops(std::string const& path) {
  Owner<Geometry> block(new Geometry(TessEpsCntrl()));
  makeBlock(*block, XYZ());
  // The cylinder reaches from z = -1 to 3 and so sticks out of the block, which spans 0 to 2, at
  // both ends. No end faces coincide.
  subtract(*block, *makeCylinder(XYZ(2, 2, -1), /*height=*/4));
  GGroup model;
  for (ConstActiveFaceIter face(block.get()); !face.isDone(); face.increment()) {
    if (!face.data()->isPlanar()) continue;
    for (ConstEdgeLoopIter edge(face.data()); !edge.isDone(); edge.increment())
      add(model, makeArrow(*edge.data(), *face.data()));
  }
  // Only now, as the loop above still reads the faces through this owner, which the move empties.
  add(model, std::move(block));
  draw(model, path, /*width=*/3300, /*height=*/2700);
}

// Where faces of the body that were there before a Boolean meet those that it has brought.
static void addNewEdges(GGroup& model, Geometry const& body, int lastOldTag) {
  Arr<Edge const*> edges;
  body.getEdges(edges, /*activeOnly=*/true);
  for (Edge const* edge : edges) {
    // Keeps an edge if just one of its faces is new. With a last old tag of 5, an edge between
    // faces 3 and 8 is drawn, but not one between 7 and 8.
    if ((edge->getFace(0)->getTag() > lastOldTag) == (edge->getFace(1)->getTag() > lastOldTag)) continue;
    Arr<double[3]> pnts;
    require(edge->evaluatePnts(&pnts));
    Owner<GPolyLine> line(new GPolyLine);
    line->setCoord(pnts);
    add(model, std::move(line));
  }
}

// The operands, the edges in which they meet, and the result.
static void drawBoolean(std::string const& path) {
  enum { OPERANDS, NEW_EDGES, RESULT };
  GGroup model;
  for (int const stage : {OPERANDS, NEW_EDGES, RESULT}) {
    XYZ const corner = 6.5 * stage * TO_THE_RIGHT;
    // Declared before the block and therefore destroyed after it, as the block refers to it.
    LocalGeomGenerator tags;
    GeometryOwner block(new Geometry(TessEpsCntrl()), &tags);
    makeBlock(*block, corner);
    Owner<Geometry> cylinder = makeCylinder(corner + XYZ(2, 0, 1), /*height=*/2);
    int lastTag = -1, lastLoopTag = -1;
    // Has to be read before the subtraction, since it marks the border between old faces and new
    // ones.
    block->getMaxTag(lastTag, lastLoopTag);
    // A copy, because the subtraction below changes the block itself.
    if (stage == OPERANDS) add(model, Owner<GNode>(block->copyAllWithoutGeomGenerator()));
    subtract(*block, *cylinder);
    if (stage == OPERANDS) add(model, std::move(cylinder));
    if (stage == RESULT) {
      add(model, Owner<GNode>(block->copyAllWithoutGeomGenerator()));
    } else {
      // The first stage gets these edges too, along with its operands.
      addNewEdges(model, *block, lastTag);
    }
  }
  draw(model, path, /*width=*/9800, /*height=*/2700);
}

enum Width { NARROW, MEDIUM, WIDE };  // as in SweptStrips.h

static void addLine(GGroup& model, std::initializer_list<XYZ> pnts) {
  Arr<XYZ> coords;
  for (XYZ const& pnt : pnts) coords.append(pnt);
  Owner<GPolyLine> line(new GPolyLine);
  line->setCoord(coords);
  add(model, std::move(line));
}

// What the straight sides of an outline pass when they move inwards by the distance.
static void addStrips(GGroup& model, std::vector<XYZ> const& corners, double distance, Width width) {
  std::size_t const n = corners.size();
  std::vector<XYZ> ways(n);
  for (std::size_t i = 0; i < n; ++i) {
    // The left of each side, which is inwards as long as the corners run counter-clockwise.
    vecCross(Z, corners[(i + 1) % n] - corners[i], ways[i]);
    require(ways[i].unit());
    ways[i] = distance * ways[i];
  }

  // Of the strips before and after each corner.
  std::vector<std::pair<XYZ, XYZ>> ends(n);
  for (std::size_t i = 0; i < n; ++i) {
    XYZ const &last = ways[(i + n - 1) % n], &next = ways[i], sum = last + next;
    // The point where the two moved sides meet, seen from the corner. At a right angle the factor
    // is 1 and the point is the sum itself. A side that turns straight back would make the sum
    // zero, so the outline must not have one.
    XYZ const toMeeting = 2 * distance * distance / vecDot(sum, sum) * sum;
    ends[i] = {corners[i] + last, corners[i] + next};
    if (vecVolume(last, next, Z) > 0) continue;  // an outer corner: the strips overlap
    // Compares the way to the meeting point with the width of the gap. At the tip (1, 2) in
    // drawOffset these are about 1.2 and 0.58, a ratio of 2.06; at the corner (2.8, 2.8) they are
    // 0.3 and 0.42, a ratio of 0.71.
    bool const isFar = vecDist(last, toMeeting) > FARTHEST_MEETING_OVER_GAP * vecDist(last, next);
    if (width == WIDE || (width == MEDIUM && !isFar)) {
      ends[i].first = ends[i].second = corners[i] + toMeeting;
    } else {
      // The strips stay apart here, and a straight line closes the gap between their ends.
      addLine(model, {ends[i].first, ends[i].second});
    }
  }
  // Three sides of each strip are enough, as the fourth is an edge of the plate.
  for (std::size_t i = 0; i < n; ++i)
    addLine(model, {corners[i], ends[i].second, ends[(i + 1) % n].first, corners[(i + 1) % n]});
}

static void drawOffset(std::string const& path) {
  UV const outline[] = {{0, 0}, {4, 0}, {4, 2.8}, {2.8, 2.8}, {2.8, 4}, {0, 4}, {0, 2.25}, {1, 2}, {0, 1.75}};
  GGroup model;
  for (Width const width : {NARROW, MEDIUM, WIDE}) {
    std::vector<XYZ> corners;
    for (UV const& uv : outline) corners.push_back(6.5 * static_cast<int>(width) * TO_THE_RIGHT + XYZ(uv.u, uv.v, 0));
    Owner<Geometry> plate(new Geometry(TessEpsCntrl()));
    makePlate(*plate, corners, /*height=*/0.5);
    add(model, std::move(plate));
    // The plate is made from the corners at z = 0, but the strips have to lie on its upper face to
    // be seen.
    for (XYZ& corner : corners) corner.z = 0.5;  // on top
    addStrips(model, corners, /*distance=*/0.3, width);
  }
  draw(model, path, /*width=*/9800, /*height=*/2100);
}

int main(int argc, char** argv) {
  // The folder has to exist, as std::ofstream creates files but no folders.
  std::string const folder = argc > 1 ? argv[1] : ".";
  drawLoops(folder + "/loops.svg");
  drawBoolean(folder + "/boolean.svg");
  drawOffset(folder + "/offset.svg");
}
