// Quilts of ruled surfaces whose curves meet at one end. Beyond the free end the curves are prolonged along their tangents, up to
// the point where these meet, if they do; beyond the meeting end lies all that mirrored.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/SurfaceQuilt.h"
#include "quilts/quilters/MirroredRuledSurfs.h"
#include "quilts/quilters/VerticalWings.h"
#include "surfaces/ruled/RuledSurf.h"

// Builds a grid of three rows about a ruled seed whose curves share one end, with the seed in the
// middle row. The tangents at the free end are followed first, because where they close in on each
// other decides the number and width of the columns. Dividers and base range are then laid
// symmetrically about the meeting end, and only after that is the grid filled: the seed with its
// neighbours, then each step of the prolongation together with its mirrored column. Patches that
// touch the meeting point or the tip share that point's id.
static char const A_SOURCE[] = "SurfaceQuilt";

namespace {

// The straight continuation of both curves beyond their free end, in one step or in two.
struct Prolongation {
  // Directions are per unit of u and not normalised, so the point at a distance d in u from the
  // start is start + dir * d on either curve.
  XYZ starts[2], dirs[2];  // by curve
  double lengths[2] = {0, 0};
  int numSteps = 1;
  bool hasTip = false;  // the first step ends in one point, where the second one begins
  XYZ tip;

  Err find(GCurve const* const (&profiles)[2], int freeEnd, double reach);
};

// On success the first length is set in every case. The second is set only along with a second
// step, and the two then add up to the reach.
Err Prolongation::find(GCurve const* const (&profiles)[2], int freeEnd, double reach) {
  constexpr double SAME_POINT_DIST = 0.01;
  for (int k = 0; k < 2; ++k) {
    profiles[k]->evaluate(/*normalized=*/true, freeEnd, starts[k], dirs[k]);
    // The derivative points along growing u, which at end 0 leads into the curve, not away from
    // it.
    if (freeEnd == 0) dirs[k] = -dirs[k];
  }
  if (linePntDist(starts[1], starts[0], dirs[0]) < DOUBLE_EPS)
    return A_FAIL(
        ERR_FAILURE, 8,
        "SurfaceQuilt::quiltTwoCurveWithOneCoincidingEndRuledSurfForEnvelope2010() encountered a case where an "
        "extension of one profile curve hits the end of another profile curve. Time to add handling");

  lengths[0] = reach;
  XYZ const ruling = starts[1] - starts[0];
  double alongRuling[2];
  for (int k = 0; k < 2; ++k) vecDecompose(dirs[k], ruling, nullptr, nullptr, &alongRuling[k]);
  // How fast the lines close in on each other along the ruling, per unit of u. With a ruling of
  // length 2 and components of 0.5 and -0.5 this is 1, so they draw level after 2 units. Lines
  // that are parallel or diverge keep the single step over the full reach.
  double const convergence = alongRuling[0] - alongRuling[1];
  if (!(convergence > DOUBLE_EPS)) return ERR_SUCCESS;
  double const meetingLength = ruling.length() / convergence;
  // A meeting place up to twice the reach away still ends the first step. For a reach of 5, one at
  // 8 gives a single step of 8, one at 2 gives steps of 2 and 3, and one at 11 is ignored.
  if (meetingLength > 2 * reach) return ERR_SUCCESS;

  lengths[0] = meetingLength;
  if (meetingLength < reach - DOUBLE_EPS) {
    lengths[1] = reach - meetingLength;
    numSteps = 2;
  }
  XYZ ends[2];
  for (int k = 0; k < 2; ++k) ends[k] = starts[k] + dirs[k] * meetingLength;
  // Lines in space can pass each other, so their ends at the meeting length needn't coincide. A
  // gap shorter than the ruling still counts as a tip; with a wider one the lengths stand, but the
  // steps remain plain strips.
  double const gap = vecDist(ends[0], ends[1]);
  hasTip = gap < SAME_POINT_DIST || gap < ruling.length();
  if (!hasTip) return ERR_SUCCESS;
  double const speeds[2] = {dirs[0].length(), dirs[1].length()};
  // Each end is weighted with the speed of the other line, so the end of the faster line shifts
  // further. With speeds 1 and 3 the tip lies a quarter of the gap away from the first end.
  tip = gap < DOUBLE_EPS ? ends[1] : (ends[0] * speeds[1] + ends[1] * speeds[0]) * (1 / (speeds[0] + speeds[1]));
  // Aimed anew so that both lines hit the tip exactly at the meeting length. A second step runs on
  // from the tip in these same directions.
  for (int k = 0; k < 2; ++k) dirs[k] = (tip - starts[k]) * (1 / meetingLength);
  return ERR_SUCCESS;
}

// Fills the grid, whose dividers and base range stand already.
class OneEndQuilter {
 public:
  // The outer bounds of v are read here, so the dividers must stand before construction. Quilt and
  // patches are held by reference and have to outlive the quilter.
  OneEndQuilter(SurfaceQuilt& quilt, OwnerArr<QuiltPatch>& patches, int meetingEnd, OwnerArr<GNode>* debugGraphics)
      : m_quilt(quilt),
        m_patches(patches),
        m_meetingEnd(meetingEnd),
        m_outerV{quilt.getDividers(1).front(), quilt.getDividers(1).back()},
        m_debugGraphics(debugGraphics) {}

  Err quilt(GCurve const* const (&profiles)[2], Prolongation const& prolongation);

 private:
  Err quiltSeed(GCurve const* const (&profiles)[2]);
  Err prolongStraight(int step, GCurve const* const (&lines)[2]);
  Err prolongToTip(GCurve const* const (&lines)[2], QuiltPatchSingularity const& tip);
  void prolongBeyondTip(GCurve const* const (&lines)[2], QuiltPatchSingularity const& tip);
  Err mirrorStep(int step, GCurve const* const (&lines)[2]);
  // Wings above and below profiles that meet at an end. Without a map the column is the seed's.
  Err addFans(GCurve const* const (&profiles)[2], int tipEnd, int column, ParamMap const* mapU,
              QuiltPatchSingularity const& singularity);

  int getNumColumns() const { return m_quilt.getDividers(0).size() - 1; }
  // Counted from the seed's, positive towards the free end.
  int getColumn(int offset) const { return m_quilt.getBaseRange(0, 0) + (m_meetingEnd == 0 ? offset : -offset); }
  // Slots run along u first: with 6 columns, column 2 of row 1 is slot 8.
  int getSlot(int column, int row) const { return row * getNumColumns() + column; }
  QuiltPatch& getPatch(int column, int row) const { return *m_patches[getSlot(column, row)]; }
  // Takes the column's range of u to 0 to 1, the range of the bounded lines that span it.
  ParamMap makeMapU(int column) const {
    return {m_quilt.getDividers(0)[column], m_quilt.getDividers(0)[column + 1], 0, 1};
  }

  SurfaceQuilt& m_quilt;
  OwnerArr<QuiltPatch>& m_patches;
  int const m_meetingEnd;
  double const m_outerV[2];
  OwnerArr<GNode>* const m_debugGraphics;
  QuiltPatchSingularity m_meeting;
};

// The seed comes first because that step creates the patches which the later ones fill, and sets
// the meeting point about which they are mirrored.
Err OneEndQuilter::quilt(GCurve const* const (&profiles)[2], Prolongation const& prolongation) {
  if (Err const err = quiltSeed(profiles)) return err;
  QuiltPatchSingularity tip;
  if (prolongation.hasTip) {
    // The tip's own u, by which the patches around it recognise it.
    double const u = m_meetingEnd == 0 ? 1 + prolongation.lengths[0] : -prolongation.lengths[0];
    tip.set(/*varyingIdx=*/1, m_quilt.makeNewUvEvaluPntId(), u, prolongation.tip);
  }
  XYZ starts[2] = {prolongation.starts[0], prolongation.starts[1]};
  for (int step = 0; step < prolongation.numSteps; ++step) {
    XYZ ends[2];
    for (int k = 0; k < 2; ++k) {
      bool const isAtTip = prolongation.hasTip && step == 0;
      ends[k] = isAtTip ? prolongation.tip : starts[k] + prolongation.dirs[k] * prolongation.lengths[step];
    }
    // Steps go outwards but lines must run along growing u. With the free end at 0 these are
    // opposite, so the ends change places.
    XYZ const(&low)[2] = m_meetingEnd == 0 ? starts : ends;
    XYZ const(&high)[2] = m_meetingEnd == 0 ? ends : starts;
    GLine const line0(/*bounded=*/true, low[0], high[0]), line1(/*bounded=*/true, low[1], high[1]);
    GCurve const* const lines[2] = {&line0, &line1};
    if (!prolongation.hasTip) {
      if (Err const err = prolongStraight(step, lines)) return err;
    } else if (step == 0) {
      if (Err const err = prolongToTip(lines, tip)) return err;
    } else {
      prolongBeyondTip(lines, tip);
    }
    if (Err const err = mirrorStep(step, lines)) return err;
    if (m_debugGraphics) {
      for (GCurve const* line : lines) m_debugGraphics->append(line->copy());
      // At the tip the ruling has no length, so it is drawn neither as the end of the first step
      // nor as the start of the second.
      if (!prolongation.hasTip || step == 1) m_debugGraphics->append(new GLine(/*bounded=*/true, ends[0], ends[1]));
      if (!prolongation.hasTip || step == 0) m_debugGraphics->append(new GLine(/*bounded=*/true, starts[0], starts[1]));
    }
    for (int k = 0; k < 2; ++k) starts[k] = ends[k];
  }
  return ERR_SUCCESS;
}

Err OneEndQuilter::quiltSeed(GCurve const* const (&profiles)[2]) {
  XYZ meetingPnt;
  profiles[0]->getEnd(m_meetingEnd, meetingPnt);
  m_meeting.set(/*varyingIdx=*/1, m_quilt.makeNewUvEvaluPntId(), m_meetingEnd, meetingPnt);
  m_patches.clear();
  for (int i = 3 * getNumColumns(); i > 0; --i) m_patches.append(new QuiltPatch);
  int const seedColumn = getColumn(0);
  // Beyond the meeting end the rows above and below the middle one are nothing but the meeting
  // point, in every column out to the border.
  for (int column = getColumn(-1); column >= 0 && column < getNumColumns(); column += m_meetingEnd == 0 ? -1 : 1)
    for (int const row : {0, 2}) getPatch(column, row).setAsPointSingularity(m_meeting.getUvEvaluPntId(), meetingPnt);
  getPatch(seedColumn, 1).setAsSeed();
  getPatch(seedColumn, 1).addSingularity(m_meeting);
  if (createMirroredRuledSurfPatches(profiles, m_meetingEnd, /*innerEdge=*/m_meetingEnd, /*count=*/1,
                                     m_meeting.getUvEvaluPntId(), m_patches, getSlot(getColumn(-1), 1),
                                     m_debugGraphics))
    return A_FAIL(ERR_FAILURE, 8, "Cannot create a mirrored image of the seed patch");
  return addFans(profiles, m_meetingEnd, seedColumn, /*mapU=*/nullptr, m_meeting);
}

// Only the half at the tip end is asked for and used; its two sides go to rows 0 and 2. The
// singularity must be added before the move, which empties the wing's owner.
Err OneEndQuilter::addFans(GCurve const* const (&profiles)[2], int tipEnd, int column, ParamMap const* mapU,
                           QuiltPatchSingularity const& singularity) {
  bool const halves[2] = {tipEnd == 0, tipEnd == 1};
  Owner<QuiltPatch> wings[2][2];
  if (createVerticalWingsForRuledSurfsWithRuledSurfWithCoincidingWings(profiles, halves, /*mid=*/1 - tipEnd, m_outerV,
                                                                       mapU, wings, m_debugGraphics))
    return A_FAIL(ERR_FAILURE, 8, "Did not create vertical wings for seed patch. Strange");
  for (int side = 0; side < 2; ++side) {
    wings[tipEnd][side]->addSingularity(singularity);
    m_patches.slot(getSlot(column, 2 * side)) = std::move(wings[tipEnd][side]);
  }
  return ERR_SUCCESS;
}

// Step 0 fills the column next to the seed, step 1 the one after. Only u is mapped, as the middle
// row spans 0 to 1 like the rulings themselves.
Err OneEndQuilter::prolongStraight(int step, GCurve const* const (&lines)[2]) {
  int const column = getColumn(1 + step);
  ParamMap const mapU = makeMapU(column);
  RuledSurf const surface(lines[0], nullptr, lines[1], nullptr);
  getPatch(column, 1).setAsConstructed(&surface, nullptr, mapU.coef, 1, mapU.shift, 0, /*uvFlipped=*/false);
  Owner<QuiltPatch> wings[2];
  if (createVertWingsForRuledSurfsWithStraightRules(lines, m_outerV, mapU, wings, m_debugGraphics))
    return A_FAIL(ERR_FAILURE, 8, "createVertWingsForRuledSurfsWithStraightRules() failed. Strange");
  for (int side = 0; side < 2; ++side) m_patches.slot(getSlot(column, 2 * side)) = std::move(wings[side]);
  return ERR_SUCCESS;
}

// The middle patch is made as in a straight step, but the outer rows are fans about the tip,
// because both lines end there.
Err OneEndQuilter::prolongToTip(GCurve const* const (&lines)[2], QuiltPatchSingularity const& tip) {
  int const column = getColumn(1);
  ParamMap const mapU = makeMapU(column);
  RuledSurf const surface(lines[0], nullptr, lines[1], nullptr);
  getPatch(column, 1).setAsConstructed(&surface, nullptr, mapU.coef, 1, mapU.shift, 0, /*uvFlipped=*/false);
  getPatch(column, 1).addSingularity(tip);
  return addFans(lines, 1 - m_meetingEnd, column, &mapU, tip);
}

// Here all three rows stand for the tip itself, under the id that the column before it uses. The
// middle one also carries the surface between the lines that have crossed.
void OneEndQuilter::prolongBeyondTip(GCurve const* const (&lines)[2], QuiltPatchSingularity const& tip) {
  int const column = getColumn(2);
  ParamMap const mapU = makeMapU(column);
  Owner<Surface> surface(new RuledSurf(lines[0], nullptr, lines[1], nullptr));
  getPatch(column, 1).setAsPointWithBeltAndSurface(surface, tip.getSingulPoint(), tip.getUvEvaluPntId(), mapU.coef, 1,
                                                   mapU.shift, 0, /*uvFlipped=*/false);
  for (int const row : {0, 2}) getPatch(column, row).setAsPointSingularity(tip.getUvEvaluPntId(), tip.getSingulPoint());
}

Err OneEndQuilter::mirrorStep(int step, GCurve const* const (&lines)[2]) {
  Owner<Surface> mirrored;
  if (createMirroredRuledSurf(lines, m_meeting.getSingulPoint(), mirrored, m_debugGraphics))
    return A_FAIL(ERR_FAILURE, 8, "createMirroredRuledSurf() failed. Strange");
  int const column = getColumn(-2 - step);
  Arr<double> const& dividers = m_quilt.getDividers(0);
  // Mirroring reverses u, so the upper divider goes to 0. With the meeting end at 0 and a first
  // step of 2, the column spans -3 to -1: -1 maps to 0 and -3 to 1, just as the lines run from 1
  // to 3.
  ParamMap const mapU(dividers[column + 1], dividers[column], 0, 1);
  getPatch(column, 1).setAsPointWithBeltAndSurface(mirrored, m_meeting.getSingulPoint(), m_meeting.getUvEvaluPntId(),
                                                   mapU.coef, 1, mapU.shift, 0, /*uvFlipped=*/false);
  return ERR_SUCCESS;
}

}

Err SurfaceQuilt::quiltTwoCurveWithOneCoincidingEndRuledSurfForEnvelope2010(int meetingEnd,
                                                                            OwnerArr<GNode>* debugGraphics,
                                                                            bool debugFlag) {
  if (meetingEnd != 0 && meetingEnd != 1) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Patently wrong arguments");
  // The larger overhang counts, whichever side it is on: a request from -2 to 4 gives max(3, 2) =
  // 3.
  double const reach = std::max(m_envRequest[1][0] - 1, -m_envRequest[0][0]);
  if (!(reach >= DOUBLE_EPS)) return ERR_FAILURE;  // the outer columns would have no width
  // The cast is unchecked, so callers must have made sure that the seed is a ruled surface with
  // both curves.
  auto const& seed = static_cast<RuledSurf const&>(*m_oSeedSurf);
  GCurve const* const profiles[2] = {seed.getProfileCurve(0), seed.getProfileCurve(1)};
  Prolongation prolongation;
  if (Err const err = prolongation.find(profiles, 1 - meetingEnd, reach)) return err;

  m_dividersV.clear();
  for (double const v : {m_envRequest[0][1], 0.0, 1.0, m_envRequest[1][1]}) m_dividersV.append(v);
  // Symmetric about the meeting end.
  double distances[4] = {0, 1, 1 + prolongation.lengths[0], 1 + reach};
  // A single step leaves the last distance unused. Meeting end 1 and a first step of 2 then give
  // the dividers -2, 0, 1, 2, 4, with the seed in column 1.
  int const numDistances = 2 + prolongation.numSteps;
  m_dividersU.clear();
  // Stops short of distance 0, which the next loop adds, or the meeting end would be a divider
  // twice.
  for (int i = numDistances - 1; i > 0; --i) m_dividersU.append(meetingEnd - distances[i]);
  for (int i = 0; i < numDistances; ++i) m_dividersU.append(meetingEnd + distances[i]);
  m_basePatchUv0[0] = m_basePatchUv1[0] = numDistances - 1 - meetingEnd;
  m_basePatchUv0[1] = m_basePatchUv1[1] = 1;

  OneEndQuilter quilter(*this, m_patches, meetingEnd, debugFlag ? debugGraphics : nullptr);
  if (Err const err = quilter.quilt(profiles, prolongation)) return err;
  turnPatchesToSeedSide();
  return ERR_SUCCESS;
}
