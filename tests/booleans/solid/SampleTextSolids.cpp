/*
 * Builds solids for tests from a text of words and numbers. readSolid takes the first word and
 * passes the rest of the stream to a reader for that kind, which turns the numbers into a Profile,
 * and extrude or revolve sweeps that profile into a geometry. A boolean reads its two operands by
 * calling readSolid again, so descriptions nest without brackets. Malformed text throws, while a
 * solid that the modeller can't make comes back without a geometry, and applyBoolean passes that
 * on as a failure.
 */
#include "booleans/solid/SampleTextSolids.h"

#include <sstream>
#include <stdexcept>
#include <vector>

#include "basalt/Vectors.h"
#include "booleans/solid/BooleanSolids.h"
#include "curves/loops/CurveLoop.h"
#include "history/HistTypes.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/revolve/CreateRevolvedSolid.h"

namespace {

template <class T>
T read(std::istream& text) {
  // Fails both at the end of the text and at a word where a number is due, so callers need no
  // checks of their own.
  T value;
  if (!(text >> value)) throw std::runtime_error("the description of a solid is incomplete");
  return value;
}

XYZ readVector(std::istream& text) {
  XYZ v;
  for (int i = 0; i < 3; ++i) v[i] = read<double>(text);
  return v;
}

XYZ makeUnit(XYZ v) {
  if (v.unit()) throw std::runtime_error("a direction is zero");
  return v;
}

XYZ cross(XYZ const& a, XYZ const& b) {
  XYZ c;
  vecCross(a, b, c);
  return c;
}

// Circles are two arcs: no edge may end where it starts.
struct Profile {
  // A line has its start as through, which lets getNormal treat lines and arcs alike. No end is
  // stored: it is the start of the next piece, so the loop is closed by construction.
  struct Piece {
    XYZ start, through;
    bool isArc = false;
  };
  std::vector<Piece> pieces;

  void addLine(XYZ const& start) { pieces.push_back({start, start, false}); }
  void addArc(XYZ const& start, XYZ const& through) { pieces.push_back({start, through, true}); }
  void addCircle(XYZ const& centre, XYZ const& x, XYZ const& y) {
    addArc(centre + x, centre + y);
    addArc(centre - x, centre - y);
  }
  XYZ const& getEnd(size_t i) const { return pieces[(i + 1) % pieces.size()].start; }

  // Twice the area, square to the plane; the loop runs counter-clockwise about it.
  XYZ getNormal() const {
    // Adds the triangles (origin, start, through) and (origin, through, end) of each piece. A unit
    // square gives length 2. For a circle of two arcs the through points are essential, as the two
    // starts alone would span no area; with them radius 1 gives a square of area 2, so length 4.
    XYZ normal;
    XYZ const origin = pieces[0].start;
    for (size_t i = 0; i < pieces.size(); ++i) {
      Piece const& piece = pieces[i];
      normal = normal + cross(piece.start - origin, piece.through - origin) +
               cross(piece.through - origin, getEnd(i) - origin);
    }
    return normal;
  }

  void reverse() {
    std::vector<Piece> reversed;
    // Each piece starts at its old end, so A-B, B-C, C-A becomes A-C, C-B, B-A. A reversed line
    // then has its end as through, which adds the same area in getNormal. The old pieces must stay
    // intact until the end, since getEnd reads them.
    for (size_t i = pieces.size(); i-- > 0;) reversed.push_back({getEnd(i), pieces[i].through, pieces[i].isArc});
    pieces = reversed;
  }

  OwnerArr<CurveLoop> makeLoops(XYZ const& counterClockwiseAbout) const {
    // Reversing negates the normal, so the call below recurses only once.
    if (vecDot(getNormal(), counterClockwiseAbout) < 0) {
      Profile reversed = *this;
      reversed.reverse();
      return reversed.makeLoops(counterClockwiseAbout);
    }
    OwnerArr<CurveLoop> loops;
    auto* const loop = new CurveLoop(/*open=*/false);
    loops.append(loop);
    for (size_t i = 0; i < pieces.size(); ++i) {
      int const id = 11 + static_cast<int>(i);
      if (pieces[i].isArc) {
        loop->append(makeArc(pieces[i].start, pieces[i].through, getEnd(i), id));
      } else {
        loop->append(new GLine(pieces[i].start, getEnd(i), id));
      }
    }
    return loops;
  }

  static GArc* makeArc(XYZ const& start, XYZ const& through, XYZ const& end, int id) {
    // The circle through three points, which must not lie on one line, or normal is zero and the
    // division fails. For start (1,0,0), through (0,1,0), end (-1,0,0), normal is (0,0,2) and
    // toCentre (-1,0,0), so the centre is the origin.
    XYZ const a = through - start, b = end - start, normal = cross(a, b);
    XYZ const toCentre = cross(b * vecDot(a, a) - a * vecDot(b, b), normal) * (0.5 / vecDot(normal, normal));
    XYZ const centre = start + toCentre, x = makeUnit(-toCentre), y = cross(makeUnit(normal), x);
    // The x axis points to the start, so the arc begins at angle 0. As normal follows the order
    // start, through, end, the arc runs counter-clockwise about it and passes through on the way.
    // Past a half turn atan2 is negative: -PI/2 stands for 3 PI/2.
    double angle = std::atan2(vecDot(end - centre, y), vecDot(end - centre, x));
    if (angle <= 0) angle += TWO_PI;
    double const range[2] = {0, angle};
    return new GArc(centre, toCentre.length(), x, y, range, id);
  }
};

Profile readProfile(std::istream& text, bool* isPlanar) {
  Profile profile;
  for (int count = read<int>(text); count > 0; --count) {
    auto const kind = read<std::string>(text);
    XYZ const start = readVector(text);
    if (kind == "line") {
      profile.addLine(start);
    } else if (kind == "arc") {
      profile.addArc(start, readVector(text));
      *isPlanar = false;
    } else {
      throw std::runtime_error("a loop has lines and arcs, not '" + kind + "'");
    }
  }
  // Also catches a count of zero or less, for which nothing was read.
  if (profile.pieces.size() < 2) throw std::runtime_error("a loop needs two edges");
  return profile;
}

TaggedSolid makeEmpty() {
  // The geometry gets a plain pointer to the generator. Both are held by owners, so the pointer
  // stays good when the struct is moved.
  TaggedSolid solid{Owner<LocalGeomGenerator>(new LocalGeomGenerator), Owner<Geometry>(new Geometry(TessEpsCntrl()))};
  solid.m_geom->setCurGeomGenerator(solid.m_generator.get());
  return solid;
}

TaggedSolid extrude(Profile const& profile, XYZ const& by) {
  TaggedSolid solid = makeEmpty();
  // The loop has to run counter-clockwise about the sweep vector, whichever way it was described.
  if (solid.m_geom->extrudeCurveLoops(profile.makeLoops(by), by, by.length(), /*bottomType=*/-1, /*topType=*/-1,
                                      /*capKey=*/1, /*edgeKey=*/1, ElementId(), ElementId()))
    solid.m_geom.reset();
  return solid;
}

// From the plane of the x axis on.
TaggedSolid revolve(Profile const& profile, XYZ const& origin, XYZ const& x, XYZ const& z, double angle) {
  TaggedSolid solid = makeEmpty();
  XYZ const y = cross(z, x);
  // As x cross z is -y, the loop runs counter-clockwise when x points right and z up.
  if (createRevolvedSolid(origin, x, y, z, profile.makeLoops(-y), 0, angle, solid.m_geom.get(), /*auxFaceKey=*/1,
                          /*edgeKey=*/1, /*startCapWithoutKey=*/false, /*endCapWithoutKey=*/false, ElementId(),
                          ElementId(), /*startCap=*/nullptr, /*endCap=*/nullptr, /*options=*/nullptr, ExtrusionOfCurve))
    solid.m_geom.reset();
  return solid;
}

// The direction from the axis to where most of the profile lies.
XYZ findProfileSide(Profile const& profile, XYZ const& origin, XYZ const& axis) {
  XYZ sum;
  for (Profile::Piece const& piece : profile.pieces)
    for (XYZ const& pnt : {piece.start, piece.through}) {
      XYZ const fromOrigin = pnt - origin;
      // Takes off the part along the axis, leaving the offset square to it. Points on the axis add
      // nothing. If the offsets cancel out, there is no side to choose and makeUnit throws.
      sum = sum + fromOrigin - axis * vecDot(fromOrigin, axis);
    }
  return makeUnit(sum);
}

TaggedSolid readBox(std::istream& text) {
  XYZ const min = readVector(text), max = readVector(text);
  Profile profile;
  profile.addLine(min);
  profile.addLine({max.x, min.y, min.z});
  profile.addLine({max.x, max.y, min.z});
  profile.addLine({min.x, max.y, min.z});
  return extrude(profile, XYZ(0, 0, max.z - min.z));
}

// The solids about an axis, with the direction of angle 0.
TaggedSolid readRoundSolid(std::string const& kind, std::istream& text) {
  // The initializers run from left to right, which keeps them in the order of the text. The
  // reference direction must be square to the axis, since nothing here makes it so and the cross
  // product below would be shorter than 1.
  XYZ const origin = readVector(text), z = makeUnit(readVector(text)), x = makeUnit(readVector(text));
  double const radius = read<double>(text);
  Profile profile;
  if (kind == "cylinder") {
    double const height = read<double>(text);
    profile.addCircle(origin, x * radius, cross(z, x) * radius);
    return extrude(profile, z * height);
  }
  if (kind == "sphere") {
    // Half a circle from the lower pole to the upper one; the line closes it along the axis.
    profile.addArc(origin - z * radius, origin + x * radius);
    profile.addLine(origin + z * radius);
  } else if (kind == "torus") {
    double const minor = read<double>(text);
    profile.addCircle(origin + x * radius, x * minor, z * minor);
  } else {
    double const topRadius = read<double>(text);
    XYZ const top = origin + z * read<double>(text);
    profile.addLine(origin);
    // A radius of 0 drops its corner, as it would make an edge without length. Radii 2 and 0 leave
    // three edges: the base, the slant to the top and the way back along the axis.
    if (radius > 0) profile.addLine(origin + x * radius);
    if (topRadius > 0) profile.addLine(top + x * topRadius);
    profile.addLine(top);
  }
  return revolve(profile, origin, x, z, TWO_PI);
}

TaggedSolid readRevolution(std::istream& text, bool* isPlanar) {
  XYZ const origin = readVector(text), axis = makeUnit(readVector(text));
  double const degrees = read<double>(text);
  Profile const profile = readProfile(text, isPlanar);
  // From 360 degrees on the angle is exactly TWO_PI, without rounding from the conversion.
  return revolve(profile, origin, findProfileSide(profile, origin, axis), axis,
                 degrees < 360 ? degrees * PI / 180 : TWO_PI);
}

}

// The flag is only ever cleared here, so the caller sets it to true first.
TaggedSolid readSolid(std::istream& text, bool* isPlanar) {
  auto const kind = read<std::string>(text);
  if (kind == "box") return readBox(text);
  if (kind == "prism") {
    XYZ const by = readVector(text);
    return extrude(readProfile(text, isPlanar), by);
  }
  if (kind == "cylinder" || kind == "cone" || kind == "sphere" || kind == "torus" || kind == "revolution") {
    *isPlanar = false;
    return kind == "revolution" ? readRevolution(text, isPlanar) : readRoundSolid(kind, text);
  }
  // Other words are taken for an operation. An unknown one is thus noticed by applyBoolean, after
  // both operands have been read.
  TaggedSolid first = readSolid(text, isPlanar);
  TaggedSolid const second = readSolid(text, isPlanar);
  if (applyBoolean(kind, first, second)) first.m_geom.reset();
  return first;
}

TaggedSolid makeSolid(std::string const& text) {
  std::istringstream stream(text);
  // Needs no start value, because reading a solid writes the flag but never looks at it.
  bool isPlanar;
  return readSolid(stream, &isPlanar);
}

Err applyBoolean(std::string const& operation, TaggedSolid& first, TaggedSolid const& second) {
  // Lets a failed operand pass up through nested operations as a failure.
  if (!first.m_geom || !second.m_geom) return ERR_FAILURE;
  BooleanType const type = operation == "union"          ? BtUnion
                           : operation == "difference"   ? BtDifference
                           : operation == "intersection" ? BtIntersect
                                                         : throw std::runtime_error("unknown: '" + operation + "'");
  return booleanSolidsCopySecondOperand(first.m_geom.get(), second.m_geom.get(), type, BooleanOptionsCopy(),
                                        /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/false);
}
