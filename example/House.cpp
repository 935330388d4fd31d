/*
 * Builds the six solid bodies of a house and copies them into a model. Outlines of tagged curves
 * are extruded, swept or revolved, and the id of a curve together with the key of the operation
 * tells where a face came from; the sign is made from text instead. The roof has to come first,
 * because the walls and the gable are sewn to its undersides, which are looked up by that history.
 * The walls can be built again later, as the roof's body is kept.
 */
#include "House.h"

#include <cmath>
#include <stdexcept>
#include <vector>

#include "booleans/solid/BooleanSolids.h"
#include "curves/ArcConstruction.h"
#include "curves/loops/CurveLoop.h"
#include "geomops/sewing/SewShell.h"
#include "geomops/shells/GeometryServices.h"
#include "gnodeutil/text/TextGeometry.h"
#include "gnodeutil/text/TextOutline.h"
#include "history/HistTypes.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/revolve/CreateRevolvedSolid.h"
#include "solids/sweeps/CreateSweptSolid.h"
#include "topology/geometry/FaceIter.h"

static constexpr double WIDTH = 24, LENGTH = 30, WALL = 1, PORCH = 7;
static constexpr double DOOR_LEFT = 10, DOOR_RIGHT = 14;
static XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

void require(Err err, char const* what) {
  if (err) throw std::runtime_error(std::string(what) + " failed with error " + std::to_string(err));
}

// --- Outlines

// The side that starts here bulges that far to its right.
struct Corner {
  // Zero gives a straight side. A negative bulge bends the side to its left, which is into the
  // outline.
  double u, v, bulge = 0;
};

// Counter-clockwise in x and y of the frame. Each side has an id of its own, which names the face that is made from it.
static Owner<CurveLoop> makeOutline(Frame const& frame, std::vector<Corner> const& corners, int firstId = 1) {
  auto const getPoint = [&](double u, double v) { return frame.m_origin + u * frame.m_x + v * frame.m_y; };
  Owner<CurveLoop> outline(new CurveLoop(/*open=*/false));
  for (size_t i = 0; i < corners.size(); ++i) {
    // The last corner is followed by the first, which closes the loop.
    Corner const &from = corners[i], &to = corners[(i + 1) % corners.size()];
    XYZ const start = getPoint(from.u, from.v), end = getPoint(to.u, to.v);
    double const du = to.u - from.u, dv = to.v - from.v, share = from.bulge / std::hypot(du, dv);
    // (dv, -du) is the side turned clockwise by a right angle, and share scales it to the length
    // of the bulge. From (0.8, 0.3) to (0.8, 0.7) with a bulge of 0.15, share is 0.375 and the arc
    // passes through (0.95, 0.5).
    XYZ const middle = getPoint((from.u + to.u) / 2 + share * dv, (from.v + to.v) / 2 - share * du);
    GCurve* const side = from.bulge ? static_cast<GCurve*>(create3PntArc(start, end, middle)) : new GLine(start, end);
    side->setTag(firstId + static_cast<int>(i));
    outline->append(side);
  }
  return outline;
}

// The ids run from the side at low v over those at high u and high v to the one at low u. Both
// values of low have to be less than those of high, so that the loop runs counter-clockwise.
static Owner<CurveLoop> makeRectangle(Frame const& frame, UV const& low, UV const& high, int firstId = 1) {
  return makeOutline(frame, {{low.u, low.v}, {high.u, low.v}, {high.u, high.v}, {low.u, high.v}}, firstId);
}

static void extrude(Geometry& body, Owner<CurveLoop> const& outline, XYZ const& direction, double length, int key) {
  require(body.extrudeCurveLoop(outline.get(), direction, length, /*bottomType=*/-1, /*topType=*/-1, key, key,
                                ElementId(), ElementId()),
          "extruding");
}

// --- Parts

Part::~Part() {
  // There is no body if startAnew was never called. Being declared after m_tags, m_body is
  // destroyed before it, so the generator outlives the body that points to it.
  if (m_body) m_tags.clearGeomTable(m_body.get());
}

Geometry& Part::startAnew() {
  // Has to come before the reset, which deletes the old body. References that getBody gave out
  // earlier end there too.
  if (m_body) m_tags.clearGeomTable(m_body.get());
  m_body.reset(new Geometry(TessEpsCntrl()));
  // Set while the body is still empty, so that its very first face gets its tag from this
  // generator.
  m_body->setCurGeomGenerator(&m_tags);
  return *m_body;
}

House::House() {
  buildRoof();
  buildWalls(/*windowPosition=*/8);
  buildGable();
  buildMoulding();
  buildColumns();
  buildSign();
}

Owner<GGroup> House::makeModel() {
  Owner<GGroup> model(new GGroup);
  for (Part const* part : getParts()) {
    auto* const rep = new GRep;
    // The copy goes without the generator, since that belongs to the part and ends with it.
    rep->attachSubNode(part->getBody().copyAllWithoutGeomGenerator());
    model->attachSubNode(rep);
  }
  return model;
}

// Sides 1 and 2 run from (-14, 8) over (0, 15) to (14, 8) in buildRoof. These numbers have to
// follow if the corners there change their order.
static constexpr int UNDERSIDES[] = {1, 2}, ROOF_KEY = 1;  // the sides of the gable's outline that look down

void House::buildRoof() {
  Frame const backwards(XYZ(WIDTH / 2, -PORCH, 0), -X, Z, Y);
  // The roof spans x from -2 to 26 and y from -7 to 32, so it stands out 2 feet beyond the side
  // walls and the back. Its undersides rise from z = 8 at the eaves to 15 in the middle, and are
  // at 9 above the outer faces of the side walls.
  extrude(m_roof.startAnew(), makeOutline(backwards, {{-14, 8}, {0, 15}, {14, 8}, {14, 9}, {0, 16}, {-14, 9}}), Y,
          PORCH + LENGTH + 2, ROOF_KEY);
}

// Replaces the level top of a body by pieces of the roof's undersides.
void House::raiseToRoof(Part& part) {
  Arr<Face const*> undersides;
  for (int side : UNDERSIDES)
    undersides.append(m_roof.getTags().getFaceForHistForWrite(FaceHist(ExtrusionOfCurve, side, ROOF_KEY)));
  crs::Set<Face*> top;
  for (ActiveFaceIter face(&part.getBody()); !face.isDone(); face.increment()) {
    XYZ point, normal;
    face.data()->evaluate(UV(), point, nullptr, nullptr, normal);
    // Level faces that look up have 1 here, upright ones 0 and the bottom -1. One point of each
    // face is enough, as the faces are flat.
    if (normal.z > 0.9) top.insert(face.data());
  }
  require(SewShell(&part.getBody(), &undersides, &top, SSD_NONE, /*pNewFaces=*/nullptr,
                   /*allowFixingInvalidSideFaces=*/false, /*splitDisjointTopFaces=*/false),
          "sewing to the roof");
}

// A position between 1 and 13 keeps the window, which is 5 feet wide, clear of the front wall and
// of the wall between the rooms at y = 18.
void House::buildWalls(double windowPosition) {
  m_windowPosition = windowPosition;
  UV const plans[][2] = {{{0, 0}, {WIDTH, WALL}},                // front
                         {{WIDTH - WALL, 0}, {WIDTH, LENGTH}},   // right
                         {{0, LENGTH - WALL}, {WIDTH, LENGTH}},  // back
                         {{0, 0}, {WALL, LENGTH}},               // left
                         {{0, 18}, {WIDTH, 18.5}}};              // between the rooms
  Geometry& walls = m_walls.startAnew();
  int key = 0;
  for (auto const& [low, high] : plans) {
    Geometry wall{TessEpsCntrl()};
    // All walls share one generator. Keys 1 to 5, and ids from 10, 20 and so on, keep their faces
    // apart in it.
    wall.setCurGeomGenerator(&m_walls.getTags());
    ++key;
    // The front wall goes straight into the lasting body. Each other wall gets a body for this
    // pass only, which the union uses up.
    extrude(key == 1 ? walls : wall, makeRectangle(Frame(), low, high, 10 * key), Z, /*length=*/8, key);
    if (key == 1) continue;
    require(booleanSolidsAbsorbSecondOperand(&walls, &wall, BtUnion, BooleanOptionsAbsorb(), /*bGeom0Inverted=*/false,
                                             /*bGeom1Inverted=*/false),
            "joining the walls");
  }
  // Has to happen before the openings are cut: the sills of the windows look up as well and would
  // be taken for the top.
  raiseToRoof(m_walls);
  cutOpenings();
}

void House::cutOpenings() {
  // From within the rooms outwards.
  Frame const front(XYZ(0, 2, 0), X, Z, -Y), right(XYZ(WIDTH - 2, 0, 0), Y, Z, X), inside(XYZ(0, 20, 0), X, Z, -Y);
  struct {
    Frame const& wall;
    UV low, high;
  } const openings[] = {{front, {DOOR_LEFT, 0}, {DOOR_RIGHT, 7}},
                        {front, {4, 3}, {8, 7}},
                        {front, {16, 3}, {20, 7}},
                        {right, {m_windowPosition, 3}, {m_windowPosition + 5, 7}},
                        {right, {22, 3}, {26, 7}},
                        {inside, {4, 0}, {7, 7}}};
  // The openings get keys 11 to 16 and ids from 110 on, beyond those of the walls.
  int key = 10;
  for (auto const& [wall, low, high] : openings) {
    ++key;
    XYZ direction = wall.m_z;
    // Each cut starts inside a room and ends beyond the wall. At the front it runs from y = 2 to y
    // = -1, through a wall that lies between 1 and 0.
    double range[] = {0, 3};
    require(m_walls.getBody().cutExtrudedHole(makeRectangle(wall, low, high, 10 * key).get(), direction, range,
                                              &m_walls.getTags(), key, key, /*handleNonManifoldConditions=*/true),
            "cutting an opening");
  }
}

// Between the columns and the roof.
void House::buildGable() {
  // Centred on y = -5.5, where the columns stand, and starting at z = 7, where they end. Its level
  // top at z = 8 is only there to be replaced.
  extrude(m_gable.startAnew(), makeRectangle(Frame(XYZ(0, 0, 7), X, Y, Z), {0, -6.25}, {WIDTH, -4.75}), Z, /*length=*/1,
          /*key=*/1);
  raiseToRoof(m_gable);
}

// Along the foot of the walls, from one side of the door around the house to the other.
void House::buildMoulding() {
  XYZ const corners[] = {{DOOR_RIGHT, 0, 0}, {WIDTH, 0, 0}, {WIDTH, LENGTH, 0},
                         {0, LENGTH, 0},     {0, 0, 0},     {DOOR_LEFT, 0, 0}};
  // An open path leaves the doorway free: it begins at the right side of the door and stops at the
  // left one.
  CurveLoop path(/*open=*/true);
  for (int i = 0; i < 5; ++i) path.append(new GLine(corners[i], corners[i + 1], /*tag=*/101 + i));
  OwnerArr<CurveLoop> profile;
  Frame const acrossPath(corners[0], -Y, Z, -X);
  // u leads out from the wall and v up. The negative bulge makes the sloping side hollow by 0.1.
  profile.append(makeOutline(acrossPath, {{0, 0}, {0.5, 0}, {0.5, 0.5, -0.1}, {0, 1}}).release());
  require(createSweptSolid(&m_moulding.startAnew(), path, /*pTransportersLoc=*/nullptr, /*pathAttachmentCrvIdx=*/0,
                           path.first()->getEndParam(0), profile, /*pStartMiterSurf=*/nullptr,
                           /*pEndMiterSurf=*/nullptr, /*mergeCoincidentFaces=*/true, /*keepEndCapIds=*/false,
                           ElementId(), ElementId(), /*options=*/nullptr, /*pFailedCurveId=*/nullptr),
          "sweeping the moulding");
}

void House::buildColumns() {
  Geometry& columns = m_columns.startAnew();
  int key = 0;
  for (double const x : {2.0, WIDTH - 2}) {
    XYZ const foot(x, -5.5, 0);
    OwnerArr<CurveLoop> profile;
    // Half of a section through the column. The closing side from (0, 7) back to (0, 0) lies on
    // the axis of the turn, so u must not become negative.
    profile.append(
        makeOutline(
            Frame(foot, X, Z, -Y),
            {{0, 0}, {0.8, 0}, {0.8, 0.3, 0.15}, {0.8, 0.7}, {0.6, 0.7}, {0.5, 6.2}, {0.7, 6.6}, {0.7, 7}, {0, 7}})
            .release());
    // Both columns are in one body and have the same curve ids, so the key is what tells their
    // faces apart.
    ++key;
    require(createRevolvedSolid(foot, X, Y, Z, profile, 0, TWO_PI, &columns, key, key, /*startCapWithoutKey=*/false,
                                /*endCapWithoutKey=*/false, ElementId(), ElementId(), /*startCap=*/nullptr,
                                /*endCap=*/nullptr, /*options=*/nullptr, ExtrusionOfCurve),
            "revolving a column");
  }
  // The small angle spares real corners such as the rims of the base. For a given view,
  // showOutlines brings back hidden edges that form the outline.
  hideEdgesBetweenTangentFaces(&columns, /*edgeTags=*/nullptr, TENTH_DEGREE);
}

void House::buildSign() {
  // y = -6.25 is the front of the gable, so the two have to move together. WIDTH / 2 is the middle
  // of the text, owing to the alignment set below.
  TextOutline text("MORFBASE", "DejaVu Sans", /*height=*/2, /*complexScript=*/false, XYZ(WIDTH / 2, -6.25, 9),
                   Trf(X, Z, -Y, XYZ()));
  text.setTextAlign(TA_AT_CENTER);
  Geometry frame{TessEpsCntrl()};
  require(create3DText(text, /*depth=*/0.3, &m_sign.startAnew(), &frame), "making the sign");
  // The letters are round in small flat steps.
  hideEdgesBetweenTangentFaces(&m_sign.getBody(), /*edgeTags=*/nullptr, /*angleTol=*/PI / 8);
}
