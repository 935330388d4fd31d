// Faces that were meant to touch a cylindrical face of the other operand, but are off by a trace. A plane would cross the cylinder
// in two lines that are all but one, or in none, and two cylinders that are all but one would meet anywhere.
//
// So cylindrical faces take over the other's cylinder. Then planar ones move so that they touch it, or lead through its axis.
// Where they can't, as they touch another column already, the column moves to them: between the two sides of a wall, into a
// corner, or to a single face.
#include <algorithm>
#include <utility>
#include <vector>

#include "basalt/Vectors.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/FindOutline.h"
#include "booleans/solid/FlushFaces.h"
#include "booleans/solid/MoveFace.h"
#include "booleans/solid/SlidingCorners.h"
#include "geomops/offset/RefineGeometry.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

struct BoxedFace {
  Face* face;
  Outline const* box;
};

struct Contact {
  BoxedFace face;
  Face* round;  // of the other operand, and cylindrical
  int operand;  // of the first
  double gap = 0;
  double height = 0;  // of the axis above the plane, where they touch
};

CylSurf const* getCylinder(Face const* face) { return surfaceCast<CylSurf>(face->getSurface()); }

// As far as the face reaches: the cylinders of short arcs through rounded points may differ a lot. Above maxGap, any larger value.
double findGapToCylinder(Face const* face, CylSurf const& cylinder, double maxGap) {
  double gap = 0;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment())
    for (int i = 0; i < it.data()->numPnts(); ++i) {
      XYZ pnt, across;
      if (it.data()->getEdgePntXyz(i, it.data()->getSide(face), pnt)) continue;
      vecDecompose(pnt - cylinder.getCenter(), cylinder.getAxis(), /*along=*/nullptr, across);
      gap = std::max(gap, std::abs(across.length() - cylinder.getRadius()));
      if (gap > maxGap) return gap;
    }
  return gap;
}

// Finds the gap and the height of a planar face. False: it is nowhere near the line in which it would touch.
bool measurePlanarContact(Contact* contact, double maxGap) {
  Plane const& plane = *surfaceCast<Plane>(contact->face.face->getSurface());
  CylSurf const& cylinder = *getCylinder(contact->round);
  Envelope reach;
  if (contact->round->getEnvelope(&reach)) return false;
  XYZ const normal = plane.getNorm(), centre = cylinder.getCenter(), axis = cylinder.getAxis();
  for (double const height : {0.0, cylinder.getRadius(), -cylinder.getRadius()}) {
    Outline line;
    contact->gap = 0;
    contact->height = height;
    for (int end : {0, 1}) {
      XYZ const pnt = centre + axis * reach[end][1] - normal * height;
      contact->gap = std::max(contact->gap, std::abs(vecDot(pnt - plane.getOrigin(), normal)));
      line.addPoint(pnt);
    }
    if (contact->gap <= maxGap && contact->face.box->intersects(line, maxGap)) return true;
  }
  return false;
}

bool measureContact(Contact* contact, double maxGap) {
  if (contact->face.face->isPlanar()) return measurePlanarContact(contact, maxGap);
  contact->gap = findGapToCylinder(contact->face.face, *getCylinder(contact->round), maxGap);
  return contact->gap <= maxGap;
}

// Exact contacts as well.
std::vector<Contact> findContacts(BooleanController const& controller, double maxGap) {
  std::vector<BoxedFace> near[2];
  for (int operand : {0, 1})
    for (Face* face : operand == 0 ? controller.m_geom0Faces : controller.m_geom1Faces) {
      Outline const* const box = findOutline(controller.m_faceOutlines, face);
      if (!box || !box->intersects(controller.m_outlines[1 - operand], maxGap)) continue;
      if (face->isPlanar() || getCylinder(face)) near[operand].push_back({face, box});
    }
  std::vector<Contact> contacts;
  for (int operand : {0, 1})
    for (BoxedFace const& round : near[1 - operand]) {
      if (round.face->isPlanar()) continue;
      for (BoxedFace const& face : near[operand]) {
        Contact contact{face, round.face, operand};
        if (face.box->intersects(*round.box, maxGap) && measureContact(&contact, maxGap)) contacts.push_back(contact);
      }
    }
  return contacts;
}

// As a rounded corner does.
bool runsSmoothlyIntoPlane(Face const* face) {
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Face const* const other = it.data()->getOtherFace(face);
    if (other && other->isPlanar() && edgeFacesAreTangent(it.data(), TENTH_DEGREE, /*ignoreOrientation=*/true))
      return true;
  }
  return false;
}

// Planar faces follow the cylindrical ones. Of two of these the one that fits better moves, but rather a column than a rounded
// corner: where that runs into the sides, its edges would lose their places. An arch and its panel fit each other equally well
// but for noise, so that of two rounded corners the first operand's moves.
void sortByTurn(std::vector<Contact>* contacts) {
  auto const getTurn = [](Contact const& contact) {
    Face const* const face = contact.face.face;
    if (face->isPlanar()) return std::pair(2, 0.0);
    return runsSmoothlyIntoPlane(face) ? std::pair(1, 0.0) : std::pair(0, contact.gap);
  };
  std::stable_sort(contacts->begin(), contacts->end(),
                   [&](Contact const& a, Contact const& b) { return getTurn(a) < getTurn(b); });
}

void moveOntoCylinder(Face* face, CylSurf const& target) {
  CylSurf const& own = *getCylinder(face);
  XYZ const axis = target.getAxis() * (vecDot(target.getAxis(), own.getAxis()) < 0 ? -1 : 1);
  XYZ x, y, along;
  vecDecompose(own.getXDirProperty(), axis, /*along=*/nullptr, x);
  (void)x.unit();
  vecCross(axis, x, y);
  vecDecompose(own.getCenter() - target.getCenter(), axis, along);
  Owner<CylSurf> surface = target.copy(/*copyEnvelope=*/false);
  surface->setVecs(x, own.isRightHanded() ? y : -y, axis, target.getCenter() + along);
  surface->setOrientFlag(own.getOrientFlag());
  moveFace(face, std::move(surface));
}

// A plane beside a column.
struct Side {
  XYZ pnt, way;    // the way leads from the axis to the plane
  bool isTouched;  // not so, if it leads through the axis

  explicit Side(Contact const& contact) : isTouched(contact.height != 0) {
    Plane const& plane = *surfaceCast<Plane>(contact.face.face->getSurface());
    pnt = plane.getOrigin();
    way = plane.getNorm() * (contact.height > 0 ? -1 : 1);
  }
  double getDist(XYZ const& centre) const { return vecDot(pnt - centre, way); }
  bool isOpposite(Side const& other) const {
    return isTouched && other.isTouched && vecsAreParallelApprox(way, other.way) && vecDot(way, other.way) < 0;
  }
};

// Half the distance of two parallel sides, if there are any.
double findRadiusBetween(std::vector<Side> const& sides, CylSurf const& column) {
  XYZ const centre = column.getCenter();
  for (Side const& a : sides)
    for (Side const& b : sides)
      if (a.isOpposite(b)) return (a.getDist(centre) + b.getDist(centre)) / 2;
  return column.getRadius();
}

// The first side, and the next one that isn't parallel to it, decide where the axis lies. All directions stay, so that a seam on
// a line of contact stays on it.
CylSurf fitBetween(std::vector<Side> const& sides, CylSurf const& column) {
  double const radius = findRadiusBetween(sides, column);
  XYZ centre = column.getCenter();
  Side const* first = nullptr;
  for (Side const& side : sides) {
    if (first && vecsAreParallelApprox(first->way, side.way)) continue;
    XYZ dir = side.way;
    if (first) vecDecompose(side.way, first->way, /*along=*/nullptr, dir);
    double const gap = side.getDist(centre) - (side.isTouched ? radius : 0);
    centre = centre + dir * (gap / vecDot(dir, side.way));
    if (first) break;
    first = &side;
  }
  return CylSurf(column.getXDirProperty(), column.getYDirProperty(), column.getAxis(), centre, radius);
}

class TouchingFaceMover {
 public:
  TouchingFaceMover(BooleanController& controller, double maxGap) : m_controller(controller), m_maxGap(maxGap) {}

  Err run() {
    std::vector<Contact> contacts = findContacts(m_controller, m_maxGap);
    sortByTurn(&contacts);
    for (Contact& contact : contacts) {
      if (!measureContact(&contact, m_maxGap)) continue;  // since others have moved
      addRefined(contact.round);  // its rim may be off by less than a trace, and would be crossed twice
      if (m_moved.find(contact.face.face) >= 0) continue;
      if (contact.face.face->isPlanar()) {
        movePlane(contact);
      } else if (contact.gap > DOUBLE_EPS) {
        moveCylinder(contact.face.face, contact.operand, contact.round, *getCylinder(contact.round));
      }
    }
    return refine();
  }

  // The other way round: the planes may touch another column already, and then can't move.
  Err moveColumns() {
    std::vector<Contact> contacts = findContacts(m_controller, m_maxGap);
    std::erase_if(contacts, [](Contact const& contact) { return !contact.face.face->isPlanar(); });
    std::stable_partition(contacts.begin(), contacts.end(), [](Contact const& contact) { return contact.height != 0; });
    for (Contact const& contact : contacts) {
      if (contact.height == 0 || contact.gap <= DOUBLE_EPS || m_moved.find(contact.round) >= 0) continue;
      if (!runsSmoothlyIntoPlane(contact.round)) moveColumn(contact, contacts);
    }
    return refine();
  }

 private:
  Err refine() {
    if (m_moved.empty()) return ERR_NOT_APPLICABLE;
    for (Face* face : m_moved) addRefined(face);
    if (refineGeometry(m_controller.m_pGeom0, &m_refined, &m_moved, /*validate=*/false)) return ERR_FAILURE;
    return m_corners.haveSlidAway(m_controller, m_maxGap) ? ERR_FAILURE : ERR_SUCCESS;
  }

  void addRefined(Face* face) {
    if (m_refined.find(face) < 0) m_refined.append(face);
  }

  void noteMove(Face* face, int operand, Face const* other) {
    m_corners.add(face, other);
    m_moved.append(face);
    if (operand == 0) m_controller.m_geom0Changed = true;
  }

  // With all others on it, such as the other half of a column. Halves through rounded points are off each other by a trace, and
  // would change places with those of the other operand if they moved one by one. Faces that don't reach the other cylinder must
  // be on this one exactly: the next steps of a winding stair are off by a trace, too, and would lose their places.
  void moveCylinder(Face const* round, int operand, Face const* other, CylSurf const& target) {
    CylSurf const& own = *getCylinder(round);
    Outline const& reach = *findOutline(m_controller.m_faceOutlines, other);
    Arr<Face*> parts;
    for (Face* face : operand == 0 ? m_controller.m_geom0Faces : m_controller.m_geom1Faces) {
      if (!getCylinder(face)) continue;
      Outline const* const box = findOutline(m_controller.m_faceOutlines, face);
      double const maxOff = box && box->intersects(reach, m_maxGap) ? m_maxGap : DOUBLE_EPS;
      if (findGapToCylinder(face, own, maxOff) > maxOff) continue;
      if (findGapToCylinder(face, target, m_maxGap) > m_maxGap) return;
      parts.append(face);
    }
    for (Face* part : parts) {
      noteMove(part, operand, other);
      moveOntoCylinder(part, target);
    }
  }

  void moveColumn(Contact const& contact, std::vector<Contact> const& contacts) {
    CylSurf const& own = *getCylinder(contact.round);
    std::vector<Side> sides;  // of all halves of the column
    for (Contact const& other : contacts)
      if (other.operand == contact.operand && findGapToCylinder(other.round, own, m_maxGap) <= m_maxGap)
        sides.emplace_back(other);
    moveCylinder(contact.round, 1 - contact.operand, contact.face.face, fitBetween(sides, own));
  }

  // Square to the directions of the cylinder if it can, so that they touch along its seam, else to the plane that was moved
  // before. That goes for planes that touch exactly, too: they would no longer be square to others.
  void movePlane(Contact const& contact) {
    Face* const face = contact.face.face;
    CylSurf const& cylinder = *getCylinder(contact.round);
    XYZ const normal = surfaceCast<Plane>(face->getSurface())->getNorm(), axis = cylinder.getAxis();
    XYZ besideLast;
    vecCross(axis, m_lastNormal, besideLast);
    for (XYZ const& dir : {cylinder.getXDirProperty(), cylinder.getYDirProperty(), m_lastNormal, besideLast, normal}) {
      XYZ across;
      vecDecompose(dir, axis, /*along=*/nullptr, across);
      if (across.unit() || !vecsAreParallelApprox(across, normal)) continue;
      if (vecDot(across, normal) < 0) across = -across;
      Plane const target(across, cylinder.getCenter() - across * contact.height);
      if (!fitsIntoPlane(face, target, m_maxGap)) continue;
      noteMove(face, contact.operand, contact.round);
      moveIntoPlane(face, target);
      m_lastNormal = across;
      return;
    }
  }

  BooleanController& m_controller;
  double const m_maxGap;
  Arr<Face*> m_moved;
  Arr<Face*> m_refined;  // the vertices and edges around them are found anew
  SlidingCorners m_corners;
  XYZ m_lastNormal;
};

}

bool BooleanController::hasNearlyTouchingFaces(double maxGap, bool orThroughAxis) const {
  std::vector<Contact> const contacts = findContacts(*this, maxGap);
  return std::any_of(contacts.begin(), contacts.end(), [&](Contact const& contact) {
    bool const leadsThroughAxis = contact.face.face->isPlanar() && contact.height == 0;
    return contact.gap > DOUBLE_EPS && (orThroughAxis || !leadsThroughAxis);
  });
}

Err BooleanController::moveTouchingFaces() { return TouchingFaceMover(*this, getMaxTrace()).run(); }

Err BooleanController::moveColumns() { return TouchingFaceMover(*this, getMaxTrace()).moveColumns(); }
