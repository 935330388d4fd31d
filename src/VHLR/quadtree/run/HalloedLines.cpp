/*
 * Cuts gaps into lines where nearer lines pass, larger z being nearer. computeHalloedLines works
 * in two passes: HaloStage puts the segments of the casting lines into a quadtree and notes for
 * each receiving line what the halos of near segments cover, then cutLines replaces the lines by
 * the pieces left over. The notes are matched to the lines by index alone, so a holder's line
 * array must not change between the passes.
 */
#include "VHLR/quadtree/run/HalloedLines.h"

#include "VHLR/printing/LineGaps.h"
#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/ViewTree.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/run/ApplyVHLR.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/quadtree/run/HideBetweenHolders.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/PerspectiveDivide.h"
#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\VHLRutil";

namespace {

// Such lines neither cast halos nor get gaps.
constexpr uint32_t WITHOUT_HALOS =
    LineVHLR::ON_UNDERLAY | LineVHLR::ON_DETAIL_BACKGROUND | LineVHLR::ON_MODEL_DEFAULT_AUX;

struct Caster {
  LineVHLR const* m_line;
  HolderVHLR const* m_holder;
};

// A line that is DONE casts nothing, and that includes the hidden lines that keepOrDropLinePiece
// keeps, as it marks them DONE too. Those can still get gaps, see findGaps.
bool castsHalos(LineVHLR const& line) {
  return !line.hasFlag(WITHOUT_HALOS) && line.isAcceptedByFilter() &&
         (line.hasFlag(LineVHLR::OUTLINE | LineVHLR::ON_DETAIL_FOREGROUND) ||
          line.getTypeCode() == LineVHLR::TYPE_CURVE) &&
         line.isVisible() && !line.hasFlag(LineVHLR::DONE);
}

class HaloStage {
 public:
  HaloStage(Arr<HolderVHLR*> const& holders, AuxDataVHLR const& view, Outline const& box)
      : m_provider(*view.getDrawProvider()),
        m_isPerspective(view.isPerspective()),
        m_tolerance(getDefaultVertexEps() + m_provider.getViewHaloWidth(view.getDBView()) / 2),
        m_tree(makeViewTree(box, /*maxAbsTreeDepth=*/12, /*maxCellElements=*/16, m_tolerance)) {
    // Lines of holders without m_rep are counted though they cast nothing. The sum is thus an
    // upper bound, and append never has to move casters that the tree points at.
    int numLines = 0;
    for (HolderVHLR const* holder : holders) numLines += holder->m_lines.size();
    m_casters.reserve(numLines);  // the tree points into the array
    for (int i = holders.size() - 1; i >= 0; --i)
      if (holders[i]->m_rep) addCasters(*holders[i]);
  }

  // Fills one record per line, under the index of the line. A line that is passed over keeps the
  // default record, whose m_hasPoints is false, and cutLines then leaves it alone.
  void findGaps(HolderVHLR const& holder, Arr<HaloSplinters>& records) {
    GRepHolder const rep(holder.m_rep);
    DBView const* const view = holder.m_view->getDBView();
    double const halfWidth = m_provider.getHaloWidth(view, rep) / 2;
    double const halfWidthOfHidden = m_provider.getHiddenLineHaloWidth(view, rep) / 2;
    records.resize(holder.m_lines.size());
    for (int i = records.size() - 1; i >= 0; --i) {
      LineVHLR const& line = *holder.m_lines[i];
      bool const isKeptHidden = line.hasFlag(LineVHLR::KEPT_HIDDEN);
      if (line.hasFlag(WITHOUT_HALOS) || (line.hasFlag(LineVHLR::DONE) && !isKeptHidden)) continue;
      Arr<double[3]> near;
      records[i].m_hasPoints = findNearSegments(line, holder, near);
      if (!near.empty()) computeHaloIntervals(line, near, isKeptHidden ? halfWidthOfHidden : halfWidth, records[i]);
    }
  }

 private:
  void addCasters(HolderVHLR const& holder) {
    Arr<double[3]> pnts;
    for (int i = holder.m_lines.size() - 1; i >= 0; --i) {
      LineVHLR const& line = *holder.m_lines[i];
      if (!castsHalos(line)) continue;
      Caster* const caster = &m_casters.append({&line, &holder});
      line.getViewPoints(pnts, m_isPerspective);
      for (int k = 1; k < pnts.size(); ++k)
        m_tree->append(new GQuadTreeLine(/*owner=*/nullptr, pnts[k - 1], pnts[k], caster, k, pnts.size()));
    }
  }

  // Pairs of points, some perhaps more than once. False: the line has no segments itself.
  bool findNearSegments(LineVHLR const& line, HolderVHLR const& holder, Arr<double[3]>& near) {
    Arr<double[3]> pnts;
    line.getViewPoints(pnts, m_isPerspective);
    for (int i = pnts.size() - 1; i > 0; --i) {
      GQuadTreeLine const segment(/*owner=*/nullptr, pnts[i - 1], pnts[i], /*object=*/nullptr, i, pnts.size());
      m_tree->find(segment, m_found);
      for (int k = m_found.size() - 1; k >= 0; --k) {
        auto const& other = *static_cast<GQuadTreeLine const*>(m_found[k]);
        Caster const& caster = *static_cast<Caster const*>(other.getObject());
        if (caster.m_line == &line || !isNear(segment, other) || !castsHaloOn(*caster.m_holder, holder)) continue;
        near.append(other.getStart());
        near.append(other.getEnd());
      }
    }
    return pnts.size() >= 2;
  }

  // Compares the boxes in the view only, widened by the tolerance. Depth is left to Halo::hides,
  // so segments behind the line pass here too.
  bool isNear(GQuadTreeLine const& segment, GQuadTreeLine const& other) const {
    for (int axis : {0, 1}) {
      double lo, hi, otherLo, otherHi;
      segment.getMinMax(axis, &lo, &hi);
      other.getMinMax(axis, &otherLo, &otherHi);
      if (otherHi < lo - m_tolerance || otherLo > hi + m_tolerance) return false;
    }
    return true;
  }

  bool castsHaloOn(HolderVHLR const& caster, HolderVHLR const& receiver) const {
    return m_provider.castsHaloOn(caster.m_view->getDBView(), GRepHolder(caster.m_rep), /*casterOverrides=*/nullptr,
                                  receiver.m_view->getDBView(), GRepHolder(receiver.m_rep),
                                  /*receiverOverrides=*/nullptr);
  }

  GDrawProvider const& m_provider;
  bool const m_isPerspective;
  // How far the search reaches: half the halo width of the view plus a small margin. It must stay
  // declared before m_tree, whose initializer uses it.
  double const m_tolerance;
  Arr<Caster> m_casters;
  Owner<GQuadTree> m_tree;
  GFastArray m_found;
};

// Rebuilds the array of the holder: first the untouched lines in their old order, then the
// splinters. Indexes from before, those of the records included, no longer fit afterwards.
void cutLines(HolderVHLR& holder, Arr<HaloSplinters> const& records) {
  OwnerArr<LineVHLR> lines, splinters;
  lines.swap(holder.m_lines);
  for (int i = lines.size() - 1; i >= 0; --i)
    if (records[i].m_hasPoints && cutIntoSplinters(*lines[i], records[i], splinters)) lines.set(i, nullptr);
  for (OwnerArr<LineVHLR>* rest : {&lines, &splinters})
    for (int i = 0; i < rest->size(); ++i)
      if ((*rest)[i]) holder.m_lines.append(std::move(rest->slot(i)));
}

}

void computeHalloedLines(Arr<HolderVHLR*> const& holders, AuxDataVHLR& view, Outline const& box,
                         VHLRProgressIndicator* progress) {
  if (holders.empty()) return;
  if (!view.getDrawProvider()) {
    A_WARN(8, "Invalid info provider to calculate Halloed Lines.");
    return;
  }
  Arr<Arr<HaloSplinters>> records(holders.size());
  {
    // All gaps are found before the first line is cut. The casters point to lines that cutLines
    // may destroy, and a line cut early would cast shorter halos on the rest. The block ends the
    // stage, and its tree, before the cutting starts.
    HaloStage stage(holders, view, box);
    for (int i = holders.size() - 1; i >= 0; --i)
      if (holders[i]->m_rep) stage.findGaps(*holders[i], records[i]);
  }
  if (progress) progress->beginPhase(VHLRProgressIndicator::PHASE_HALOS, holders.size());
  for (int i = holders.size() - 1; i >= 0; --i) {
    // Stopping here leaves the lines of the holders not yet reached whole, while those already
    // done keep their gaps.
    if (progress && !progress->step()) return;
    if (holders[i]->m_rep) cutLines(*holders[i], records[i]);
  }
}

static bool isSeenInPerspective(LineVHLR const& line) {
  AuxDataVHLR const* const view = line.getViewRecord();
  return view && view->isPerspective();
}

namespace {

struct Halo {
  HaloOutline m_outline;
  Outline m_box;

  Halo(XYZ const& start, XYZ const& end, double halfWidth) : m_outline(makeHaloOutline(start, end, halfWidth)) {
    for (XYZ const& corner : m_outline) m_box.addPoint(corner);
  }
  bool hides(XYZ const& pnt) const {
    // The z of the first corner stands for the whole halo, and only a point strictly behind it is
    // hidden. The cast reads the corners as rows of three doubles, so XYZ must consist of just
    // these.
    return m_outline[0].z > pnt.z && overlapInView(m_box, Outline(pnt, pnt)) &&
           pntInsidePolygon3d(int(m_outline.size()), reinterpret_cast<double const(*)[3]>(&m_outline), pnt);
  }
  void findCrossings(GQuadTreeLine const& segment, Arr<double>& params) const {
    double const eps = getDefaultVertexEps();
    for (int axis : {0, 1}) {
      double lo, hi;
      segment.getMinMax(axis, &lo, &hi);
      if (m_box.m_max[axis] + eps < lo || hi < m_box.m_min[axis] - eps) return;
    }
    // Starting from the last corner closes the outline: with corners 0 to 3 the sides are 3-0,
    // 0-1, 1-2 and 2-3.
    XYZ const* previous = &m_outline.back();
    for (XYZ const& corner : m_outline) {
      GQuadTreeLine const side(/*owner=*/nullptr, *previous, corner, /*object=*/nullptr, /*pos=*/1, /*posMax=*/2);
      segment.findIntersections(side, params, eps);
      previous = &corner;
    }
  }
};

bool isInsideHalo(std::vector<Halo> const& halos, double const pnt[3]) {
  return std::any_of(halos.begin(), halos.end(), [&](Halo const& halo) { return halo.hides(pnt); });
}

// In rising order.
void findHaloCrossings(Arr<double[3]> const& pnts, std::vector<Halo> const& halos, Arr<double>& params) {
  params.clear();
  for (int i = 1; i < pnts.size(); ++i) {
    GQuadTreeLine const segment(/*owner=*/nullptr, pnts[i - 1], pnts[i], /*object=*/nullptr, i, pnts.size());
    for (Halo const& halo : halos) halo.findCrossings(segment, params);
  }
  if (params.empty()) return;
  std::sort(params.begin(), params.end());
  // A segment that is near several parts of the line is in the pairs more than once, and each copy
  // adds the same crossings again.
  removeNearDuplicateParams(params);
}

}

void computeHaloIntervals(LineVHLR const& line, Arr<double[3]> const& near, double w, HaloSplinters& record) {
  record.m_isWholeInside = false;
  std::vector<Halo> halos;
  for (int i = 0; i + 1 < near.size(); i += 2) {
    XYZ along = XYZ(near[i + 1]) - XYZ(near[i]);
    if (!along.unit()) halos.emplace_back(near[i], near[i + 1], w);
  }
  bool const perspective = isSeenInPerspective(line);
  Arr<double[3]> pnts;
  line.getViewPoints(pnts, perspective);
  findHaloCrossings(pnts, halos, record.m_params);
  // Without a crossing the line is inside or outside as a whole, so one point decides.
  if (record.m_params.empty()) {
    XYZ pnt;
    line.getTestPoint(pnt, line.m_start, line.m_end);
    if (perspective) perspectiveDivide(pnt);
    record.m_isWholeInside = isInsideHalo(halos, pnt);
    return;
  }
  // The crossings were measured along the drawn points, but the line is cut in parameters from
  // before the divide. For a segment whose ends are at distances 1 and 3, the drawn middle is only
  // a quarter of the way from the near end.
  if (perspective) perspectiveCorrectParams(pnts, record.m_params);
  Arr<double[3]> testPnts;
  pieceTestPoints(line, record.m_params, testPnts, /*paramsArePieceLocal=*/true);
  // The halos are in drawn coordinates, so the test points have to be divided as well.
  if (perspective) perspectiveDividePoints(testPnts);
  record.m_isInside.clear();
  for (double const* pnt : testPnts) record.m_isInside.append(isInsideHalo(halos, pnt));
}

bool cutIntoSplinters(LineVHLR& line, HaloSplinters const& record, OwnerArr<LineVHLR>& splinters) {
  if (record.m_isWholeInside) {
    line.release();
    return true;
  }
  if (record.m_params.empty()) return false;
  OwnerArr<LineVHLR> pieces;
  makePieces(line, record.m_params, pieces, isSeenInPerspective(line), /*forceParametric=*/false,
             /*paramsArePieceLocal=*/true);
  // The marks come from pieceTestPoints, the pieces from makePieces. If their counts differ, no
  // mark can be matched to its piece, so the pieces are all kept and only warnings are given.
  bool const isValid = pieces.size() == record.m_isInside.size();
  for (int i = 0; i < pieces.size(); ++i) {
    if (!isValid) A_WARN(8, "Invalid splinters array.");
    if (isValid && record.m_isInside[i])
      pieces[i]->release();
    else
      splinters.append(std::move(pieces.slot(i)));
  }
  return true;
}
