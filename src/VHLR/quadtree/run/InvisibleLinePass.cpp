/*
 * Lends visible edges to a pass that works on segments in page units, and turns what it leaves
 * back into lines. Each line taken moves from its holder to a slot in `taken`, and each stretch
 * between its view points is stored with a link to slot and holder. After the pass, the pieces are
 * grouped by slot and joined, and the line returns to its holder, in several parts if gaps have
 * opened. The slots must not move in between, as the links hold their addresses.
 */
#include "VHLR/quadtree/run/InvisibleLinePass.h"

#include "VHLR/bsp/PageTolerances.h"
#include "VHLR/printing/LinePostPasses.h"
#include "VHLR/quadtree/lines/SplitLines.h"
#include "VHLR/quadtree/run/AuxDataVHLR.h"
#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/PerspectiveDivide.h"

namespace {

// From feet of the model to the page: 600 dots an inch.
double getPageScale(double viewScale) { return viewScale * 12.0 * 600.0; }

bool isHandedOver(LineVHLR const& line) {
  return line.getTypeCode() == LineVHLR::TYPE_EDGE && !line.hasFlag(LineVHLR::SPECIAL_LAYERS | LineVHLR::MARKED) &&
         line.isVisible();
}

// The cast is unchecked: the slot must be filled, and with a line.
LineVHLR& getLine(Owner<ObjectBaseVHLR> const& slot) { return static_cast<LineVHLR&>(*slot); }
LineBackLink const& getBackLink(GStoreLineVhlr const& piece) { return *piece.m_attr->m_backLink; }

// The holder's settings decide which lines may cover which: those of one number never do.
int getEntityNumber(HolderVHLR const& holder) {
  // Without a provider all holders share number 0, so none of their lines covers another.
  GDrawProvider const* const provider = holder.m_view->getDrawProvider();
  return provider ? provider->getHiddenLineMode(holder.m_view->getDBView(), GRepHolder(holder.m_rep)) : 0;
}

}

void runInvisibleLinePass(Arr<HolderVHLR*> const& holders, double scale, GContextVhlr* context) {
  if (holders.empty()) return;
  OwnerArr<ObjectBaseVHLR> taken;
  OwnerArr<GStoreLineVhlr> stored;
  takeLinesForInvisiblePass(stored, taken, holders, scale);
  processInvisibleLines(stored, context);
  mergeStoredPiecesBack(stored);
  // returnLine empties the slots of the lines it gives back, so those still filled are lines of
  // which no piece is left.
  for (int i = 0; i < taken.size(); ++i)
    if (taken[i]) getLine(taken.slot(i)).release();
}

// The way there

int countHandOffLines(Arr<HolderVHLR*> const& holders) {
  int count = 0;
  for (HolderVHLR const* holder : holders)
    for (int i = 0; holder->m_rep && i < holder->m_lines.size(); ++i) count += isHandedOver(*holder->m_lines[i]);
  return count;
}

void takeLinesForInvisiblePass(OwnerArr<GStoreLineVhlr>& stored, OwnerArr<ObjectBaseVHLR>& taken,
                               Arr<HolderVHLR*> const& holders, double scale) {
  // Sized once, since growing could move slots that links already point to. The count uses the
  // same test and passes over the same holders as the loop below, so every line taken finds its
  // slot.
  taken.resize(countHandOffLines(holders));
  int next = 0;
  for (int i = holders.size() - 1; i >= 0; --i) {
    HolderVHLR& holder = *holders[i];
    if (!holder.m_rep) continue;
    OwnerArr<LineVHLR> lines;
    // Empties the holder's list, so that lines which aren't handed over can be put back in their
    // old order during the walk.
    lines.swap(holder.m_lines);
    for (int k = 0; k < lines.size(); ++k) {
      if (!isHandedOver(*lines[k])) {
        holder.m_lines.append(std::move(lines.slot(k)));
        continue;
      }
      Owner<ObjectBaseVHLR>& slot = taken.slot(next++);
      slot = std::move(lines.slot(k));
      convertLineToStoredLines(stored, slot, holder, scale);
    }
  }
}

void convertLineToStoredLines(OwnerArr<GStoreLineVhlr>& stored, Owner<ObjectBaseVHLR>& slot, HolderVHLR& holder,
                              double scale) {
  Arr<double[3]> pnts;
  getLine(slot).getViewPoints(pnts, holder.m_view->isPerspective());
  if (pnts.size() < 2) return;
  // A scale of 0.01 gives 72 page units to the foot.
  double const toPage = getPageScale(scale);
  RefPtr<GViewportAttrVhlr> const viewport(new GViewportAttrVhlr);
  viewport->m_xyTolerance = viewport->m_depthTolerance = getDefaultTessTol() * toPage;
  viewport->m_hidesCoincidentLines = true;
  RefPtr<GElementAttrVhlr> const element(
      new GElementAttrVhlr(viewport.get(), /*elementInfo=*/nullptr, /*siftFlags=*/0));
  int const entityNumber = getEntityNumber(holder);

  // Parameters go by the number of points, not by length: five points make four segments of 0.25
  // each, however long they are.
  double const step = 1.0 / (pnts.size() - 1);
  double t = 0;
  for (int i = 1; i < pnts.size(); ++i, t += step) {
    RefPtr<GLineAttrVhlr> const attr(new GLineAttrVhlr(element.get()));
    attr->m_entityNumber = entityNumber;
    attr->m_backLink = Owner<LineBackLink>(new LineBackLink{&slot, &holder});
    stored.append(new GStoreLineVhlr(attr.get(), /*color=*/0, toPage * XYZ(pnts[i - 1]), toPage * XYZ(pnts[i]), t,
                                     t + step, /*numTransparent=*/0));
  }
}

// The way back

static void shortenTo(LineVHLR& line, double start, double end, bool perspective) {
  // Compares with the old ends, so it must come before they are overwritten. An end that hasn't
  // moved keeps its flag.
  if (start - line.m_start > DOUBLE_EPS) line.setFlag(LineVHLR::STARTS_LINE, false);
  if (line.m_end - end > DOUBLE_EPS) line.setFlag(LineVHLR::ENDS_LINE, false);
  line.m_start = start;
  line.m_end = end;
  updateLineViewBox(line, perspective);
}

// ranges: what is left of the line, over its view points.
static void returnLine(LineBackLink const& link, Arr<Interval> const& ranges) {
  HolderVHLR& holder = *link.m_holder;
  LineVHLR& line = getLine(*link.m_slot);
  bool const perspective = holder.m_view->isPerspective();
  Arr<double> params;
  for (Interval const& range : ranges) {
    params.append(range.m_lo);
    // The ends are sums of steps, so rounding can take the last one slightly past 1.
    params.append(std::min(range.m_hi, 1.0));
  }
  // In perspective, equal steps on the picture aren't equal steps on the line, so the parameters
  // are corrected before they are mapped to it.
  if (perspective) {
    Arr<double[3]> pnts;
    line.getViewPoints(pnts, perspective);
    perspectiveCorrectParams(pnts, params);
  }
  mapPieceParamsToLine(line, params, params);
  // All ranges but the last go to clones. With three ranges there are six parameters: 0 to 3 make
  // two clones, and 4 and 5 are left for the line itself. It is shortened last, because the clones
  // are copied from its full extent.
  for (int i = 0; i + 2 < params.size(); i += 2) {
    Owner<LineVHLR> piece = line.clone();
    shortenTo(*piece, params[i], params[i + 1], perspective);
    holder.m_lines.append(std::move(piece));
  }
  shortenTo(line, params[params.size() - 2], params.back(), perspective);
  // Emptying the slot hands ownership to the holder; otherwise `taken` would still own the line.
  holder.m_lines.append(static_cast<LineVHLR*>(link.m_slot->release()));
}

void mergeStoredPiecesBack(OwnerArr<GStoreLineVhlr>& stored) {
  if (stored.empty()) return;
  // Comes first, because sorting and joining take m_t0 for the start of a piece.
  orientStoredPieces(stored);
  Arr<GStoreLineVhlr const*> pieces;
  for (int i = 0; i < stored.size(); ++i) pieces.append(stored[i]);
  std::sort(pieces.begin(), pieces.end(), [](GStoreLineVhlr const* a, GStoreLineVhlr const* b) {
    auto const *const slotA = getBackLink(*a).m_slot, *const slotB = getBackLink(*b).m_slot;
    return slotA != slotB ? std::less<>()(slotA, slotB) : a->m_t0 < b->m_t0;
  });
  Arr<Interval> ranges;
  for (int i = 0; i < pieces.size(); ++i) {
    GStoreLineVhlr const& piece = *pieces[i];
    // Pieces from 0 to 0.25 and from 0.25 to 0.4 join into one range, while one from 0.7 to 1
    // opens another if the gap of 0.3 is at least PAGE_EPS.
    if (!ranges.empty() && piece.m_t0 - ranges.back().m_hi < PAGE_EPS)
      ranges.back().m_hi = piece.m_t1;
    else
      ranges.append(Interval(piece.m_t0, piece.m_t1));
    LineBackLink const& link = getBackLink(piece);
    // Waits for the last piece of the slot, since returnLine needs all ranges of a line at once
    // and empties the slot.
    if (i + 1 < pieces.size() && getBackLink(*pieces[i + 1]).m_slot == link.m_slot) continue;
    returnLine(link, ranges);
    ranges.clear();
  }
}

void orientStoredPieces(OwnerArr<GStoreLineVhlr>& pieces) {
  for (int i = 0; i < pieces.size(); ++i) pieces[i]->orientByParams();
}
