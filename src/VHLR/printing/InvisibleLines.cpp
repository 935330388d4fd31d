// Lines that lie under nearer ones.
#include <algorithm>
#include <optional>
#include <utility>

#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/LineGaps.h"
#include "VHLR/printing/LinePostPasses.h"

namespace {

class GStoreLineRefVhlrForInvisibleLines : public GStoreLineRefVhlrBase {
 public:
  explicit GStoreLineRefVhlrForInvisibleLines(GStoreLineVhlr const& line)
      : GStoreLineRefVhlrBase(line, line.m_attr->getViewportAttr().m_xyTolerance) {}

  HaloOutline const& getOutline() {
    if (!m_outline)
      m_outline = makeHaloOutline(m_line->m_p0, m_line->m_p1, m_line->m_attr->getViewportAttr().m_xyTolerance);
    return *m_outline;
  }

 private:
  std::optional<HaloOutline> m_outline;  // made on first use
};
using Ref = GStoreLineRefVhlrForInvisibleLines;

double getMaxZ(GStoreLineVhlr const& line) { return std::max(line.m_p0.z, line.m_p1.z); }

bool isCoincidenceVetoed(GLineAttrVhlr const& covering, GLineAttrVhlr const& covered) {
  GDrawProvider const* const provider = covered.getViewportAttr().m_drawProvider.get();
  // The provider of the covered line is asked; without one there is no veto.
  return provider && provider->isCoincidenceVetoed(getViewOf(covering), getRepOf(covering),
                                                   &covering.m_elementAttr->m_styleOverrides, getViewOf(covered),
                                                   getRepOf(covered), &covered.m_elementAttr->m_styleOverrides);
}

// Collects the lines that may cover the query line.
class GInvisibleLinesProcessor : public GBspTreeProcessor {
 public:
  Arr<Ref*> m_found;

  explicit GInvisibleLinesProcessor(GStoreLineVhlr const& line) : m_line(line) {}

  bool processObject(GBspTreeObj* obj, GBspTreeCell const&) override {
    Ref* const ref = static_cast<Ref*>(obj);
    if (ref->m_isVisited || !mayCover(*ref->m_line)) return false;
    ref->m_isVisited = true;
    m_found.append(ref);
    return false;
  }

 private:
  bool mayCover(GStoreLineVhlr const& other) const {
    GLineAttrVhlr const &attr = *m_line.m_attr, &otherAttr = *other.m_attr;
    // Lines of one entity, or with different sift flags, never cover each other.
    if (attr.m_elementAttr->m_siftFlags != otherAttr.m_elementAttr->m_siftFlags ||
        attr.m_entityNumber == otherAttr.m_entityNumber)
      return false;
    // An unstyled line may cover a styled one at any depth and without a veto; a styled line can't
    // cover an unstyled one.
    if (attr.isStyled() != otherAttr.isStyled()) return attr.isStyled();
    // Compares the nearest point of each line, not the depths where they overlap. With a tolerance
    // of 0.1, a line at 5.05 doesn't cover one at 5, but one at 5.2 does.
    return !isCoincidenceVetoed(otherAttr, attr) &&
           getMaxZ(other) - getMaxZ(m_line) > attr.getViewportAttr().m_depthTolerance;
  }

  GStoreLineVhlr const& m_line;
};

// Lines left alone are kept out of the tree, so they neither cover others nor are covered.
OwnerArr<Ref> buildInvisibleLineRefs(OwnerArr<GStoreLineVhlr> const& lines) {
  OwnerArr<Ref> refs;
  for (int i = 0; i < lines.size(); ++i)
    if (!isLeftAlone(*lines[i]->m_attr) && !SegmentOnPage(*lines[i]).m_isDegenerate) refs.append(new Ref(*lines[i]));
  return refs;
}

// A thin line doesn't hide a wide one. Exported lines are hidden whatever their widths.
bool isWidthCovered(GLineAttrVhlr const& covered, GLineAttrVhlr const& covering, GContextVhlr const* context) {
  if (!context) return true;
  // A line of width 1 is hidden by one of 0.75, but not by one of 0.7.
  if (!context->getExport()) return covering.m_width >= 0.75 * covered.m_width;
  // With CF_EXPORT_LINES set, a line is hidden only by lines of the same element.
  return !(context->getContextFlags() & GContext::CF_EXPORT_LINES) ||
         haveSameElement(*covering.m_elementAttr, *covered.m_elementAttr);
}

void splitAtCoveringLines(GStoreLineVhlr const& line, Arr<Ref*> const& refs, GContextVhlr const* context,
                          OwnerArr<GStoreLineVhlr>& pieces) {
  auto const findGap = [&](int i, SegmentOnPage const& segment, LineGap* gap) {
    // The cheap width test comes first, so that no outline is made for a line that is too thin to
    // cover.
    return isWidthCovered(*line.m_attr, *refs[i]->m_line->m_attr, context) &&
           intersectOutlineWithLine(segment, refs[i]->getOutline(), gap);
  };
  splitAtGaps(line, refs.size(), findGap, pieces);
}

}

// Each line is cut against the lines as they came in, not against pieces of them, so it doesn't
// matter which line is handled first.
void processInvisibleLines(OwnerArr<GStoreLineVhlr>& chainLines, GContextVhlr* context) {
  OwnerArr<Ref> const refs = buildInvisibleLineRefs(chainLines);
  if (refs.empty()) return;
  Owner<GBspTree> const tree = makeLineTree(refs);

  // Lines that go stay to the end: they still cover others.
  OwnerArr<GStoreLineVhlr> lines, styled, unstyled, leftAlone;
  // Only the ownership moves; the refs in the tree keep pointing to the same line objects.
  lines.swap(chainLines);
  for (int i = 0; i < lines.size(); ++i) {
    GStoreLineVhlr const& line = *lines[i];
    if (isLeftAlone(*line.m_attr)) {
      leftAlone.append(lines.release(i));
      continue;
    }
    GInvisibleLinesProcessor processor(line);
    tree->visit(processor, Ref(line));
    // The marks sit on refs that all queries share, so they have to go before the next line is
    // looked up.
    for (Ref* ref : processor.m_found) ref->m_isVisited = false;

    OwnerArr<GStoreLineVhlr>& target = line.m_attr->isStyled() ? styled : unstyled;
    if (processor.m_found.empty()) {
      // The line object itself moves on uncut, so a ref to it stays valid for later lines.
      target.append(lines.release(i));
    } else if (!SegmentOnPage(line).m_isDegenerate) {
      // Only the pieces go on. A degenerate line that may be covered goes into no list.
      splitAtCoveringLines(line, processor.m_found, context, target);
    }
  }
  // Styled lines now precede unstyled ones, whatever their order on arrival, and those left alone
  // come last.
  chainLines.appendAll(std::move(styled));
  chainLines.appendAll(std::move(unstyled));
  chainLines.appendAll(std::move(leftAlone));
}
