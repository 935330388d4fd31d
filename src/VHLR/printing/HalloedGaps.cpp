// Gaps around lines that cross others in front of them.
#include <algorithm>
#include <optional>
#include <utility>

#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/LineGaps.h"
#include "VHLR/printing/LinePostPasses.h"
#include "basalt/planar/Lines2d.h"

namespace {

GDrawProvider const* getProvider(GLineAttrVhlr const& attr) { return attr.getViewportAttr().m_drawProvider.get(); }

// On the page, on either side of the line. In a styled line the gap has a width of its own.
double getHaloRadius(GLineAttrVhlr const& caster, bool inStyledLine, GContextVhlr const& context) {
  // Dereferenced without a check: the lines passed here were accepted by isHaloCaster, which
  // refuses those without a provider.
  GDrawProvider const& provider = *getProvider(caster);
  DBView const* const view = getViewOf(caster);
  GRepHolder const rep = getRepOf(caster);
  // The provider gives the full width: 2 becomes a radius of 1 before the conversion to the page.
  return context.localToPage(
      0.5 * (inStyledLine ? provider.getHiddenLineHaloWidth(view, rep) : provider.getHaloWidth(view, rep)));
}

class GStoreLineRefVhlrForHalloedLines : public GStoreLineRefVhlrBase {
 public:
  using GStoreLineRefVhlrBase::GStoreLineRefVhlrBase;

  HaloOutline const& getOutline(bool inStyledLine, GContextVhlr const& context) {
    // The flag is the index: 0 holds the outline for unstyled lines, 1 the one for styled lines.
    std::optional<HaloOutline>& outline = m_outlines[inStyledLine];
    if (!outline)
      outline = makeHaloOutline(m_line->m_p0, m_line->m_p1, getHaloRadius(*m_line->m_attr, inStyledLine, context));
    return *outline;
  }

 private:
  std::optional<HaloOutline> m_outlines[2];  // made on first use
};
using Ref = GStoreLineRefVhlrForHalloedLines;

// Foreground details lie one on the other in the order in which they are drawn.
bool isOrderedByDrawing(GLineAttrVhlr const& attr) {
  return (attr.m_elementAttr->m_siftFlags & SiftDetailForeground) != 0;
}
bool isOfTag(GLineAttrVhlr const& attr) { return (attr.m_elementAttr->m_flags & GElementAttrVhlr::EF_TAG) != 0; }

int getProviderLineType(GLineTypeVhlr type) {
  return type == VhlrLineSilhouette || type == VhlrLineEdge ? GDrawProvider::LT_EDGE
         : type == VhlrLineCurve                            ? GDrawProvider::LT_CURVE
                                                            : GDrawProvider::LT_MESH_EDGE;
}

// Styled lines and tags cast no halo, and of the foreground details only curves may. For the rest
// the provider decides; without one there is no halo.
bool isHaloCaster(GLineAttrVhlr const& attr) {
  if (attr.isStyled() || isOfTag(attr) || (isOrderedByDrawing(attr) && attr.getLineType() != VhlrLineCurve))
    return false;
  GDrawProvider const* const provider = getProvider(attr);
  return provider && provider->drawsLineType(getViewOf(attr), getRepOf(attr), &attr.m_elementAttr->m_styleOverrides,
                                             getProviderLineType(attr.getLineType()));
}

OwnerArr<Ref> buildHalloedLineRefs(OwnerArr<GStoreLineVhlr> const& lines, GContextVhlr const& context) {
  OwnerArr<Ref> refs;
  for (int i = 0; i < lines.size(); ++i) {
    GLineAttrVhlr const& attr = *lines[i]->m_attr;
    if (SegmentOnPage(*lines[i]).m_isDegenerate || !isHaloCaster(attr)) continue;
    // Whether the crossed line is styled isn't known yet, so the ref gets the larger radius. With
    // 1 for unstyled and 3 for styled lines it is entered with 3; with 1, the search could miss a
    // styled line at a distance of 2.
    double const radius = std::max(getHaloRadius(attr, /*inStyledLine=*/false, context),
                                   getHaloRadius(attr, /*inStyledLine=*/true, context));
    refs.append(new Ref(*lines[i], radius));
  }
  return refs;
}

// The ids of a crossed element and of one that casts a halo on it.
using ElementPairSet = crs::Set<std::pair<int, int>>;
// The crossed element comes first. The order matters, since one element may cast a halo on another
// without the reverse.
std::pair<int, int> getElementPair(GStoreLineVhlr const& line, GStoreLineVhlr const& caster) {
  return {line.m_attr->m_elementAttr->getElementId(), caster.m_attr->m_elementAttr->getElementId()};
}

// Enters the pairs of elements between which gaps are cut: one crossing decides for all their lines.
class GHalloedGapsPreProcessor : public GBspTreeProcessor {
 public:
  GHalloedGapsPreProcessor(GStoreLineVhlr const& line, ElementPairSet& pairs) : m_line(line), m_pairs(pairs) {}

  bool processObject(GBspTreeObj* obj, GBspTreeCell const&) override {
    GStoreLineVhlr const& caster = *static_cast<Ref*>(obj)->m_line;
    std::pair<int, int> const pair = getElementPair(m_line, caster);
    // The costly test comes last: once a pair is entered, its other lines skip the provider and
    // the intersection. Lines that share one attribute object cut no gaps in each other.
    if (caster.m_attr.get() != m_line.m_attr.get() && m_pairs.count(pair) == 0 && interacts(caster))
      m_pairs.insert(pair);
    return false;
  }

 private:
  bool interacts(GStoreLineVhlr const& caster) const {
    GLineAttrVhlr const &attr = *m_line.m_attr, &casterAttr = *caster.m_attr;
    if (!getProvider(casterAttr)
             ->castsHaloOn(getViewOf(casterAttr), getRepOf(casterAttr), &casterAttr.m_elementAttr->m_styleOverrides,
                           getViewOf(attr), getRepOf(attr), &attr.m_elementAttr->m_styleOverrides))
      return false;
    // A crossing on the page is enough here, whatever the depths; isInFront looks at those later,
    // gap by gap.
    CurveIntersectionType const type =
        boundLinesIntersect2d(m_line.m_p0, m_line.m_p1, caster.m_p0, caster.m_p1, PAGE_EPS);
    return type == CIT_POINT || type == CIT_OVERLAP;
  }

  GStoreLineVhlr const& m_line;
  ElementPairSet& m_pairs;
};

// Collects the casters near the line.
class GHalloedGapsProcessor : public GBspTreeProcessor {
 public:
  Arr<Ref*> m_found;

  GHalloedGapsProcessor(GStoreLineVhlr const& line, ElementPairSet const& pairs) : m_line(line), m_pairs(pairs) {}

  bool processObject(GBspTreeObj* obj, GBspTreeCell const&) override {
    Ref* const ref = static_cast<Ref*>(obj);
    // The flag keeps a ref from being collected twice if the tree offers it again. It belongs to
    // the ref, not to this processor, so the caller has to clear it before the next query.
    if (ref->m_isVisited || ref->m_line->m_attr.get() == m_line.m_attr.get() ||
        m_pairs.count(getElementPair(m_line, *ref->m_line)) == 0)
      return false;
    ref->m_isVisited = true;
    m_found.append(ref);
    return false;
  }

 private:
  GStoreLineVhlr const& m_line;
  ElementPairSet const& m_pairs;
};

bool isInFront(GStoreLineVhlr const& caster, GStoreLineVhlr const& line, SegmentOnPage const& segment,
               LineGap const& gap) {
  // The later entity lies in front: a line numbered 4 is cut by a caster numbered 7, not the other
  // way round, and equal numbers cut neither.
  if (isOrderedByDrawing(*line.m_attr)) return line.m_attr->m_entityNumber < caster.m_attr->m_entityNumber;
  // The caster must be nearer by more than PAGE_EPS at both ends of the gap. With the line at
  // depth 5 and the caster at 6 and 4, no gap is cut.
  return segment.getPointAt(gap.m_start).z + PAGE_EPS < gap.m_startZ &&
         segment.getPointAt(gap.m_end).z + PAGE_EPS < gap.m_endZ;
}

void splitAtHaloGaps(GStoreLineVhlr const& line, Arr<Ref*> const& refs, GContextVhlr const& context,
                     OwnerArr<GStoreLineVhlr>& pieces) {
  auto const findGap = [&](int i, SegmentOnPage const& segment, LineGap* gap) {
    HaloOutline const& outline = refs[i]->getOutline(line.m_attr->isStyled(), context);
    // isInFront reads the gap that the intersection fills in, so it has to come second.
    return intersectOutlineWithLine(segment, outline, gap) && isInFront(*refs[i]->m_line, line, segment, *gap);
  };
  splitAtGaps(line, refs.size(), findGap, pieces);
}

}

// The first pass over the lines enters the pairs of elements, the second cuts. They can't be
// merged, since a crossing found on a late line also decides for earlier lines of the same
// elements.
void processHalloedGaps(OwnerArr<GStoreLineVhlr>& chainLines, OwnerArr<GStoreLineVhlr>&, GContextVhlr* context) {
  OwnerArr<Ref> const refs = buildHalloedLineRefs(chainLines, *context);
  if (refs.empty()) return;
  Owner<GBspTree> const tree = makeLineTree(refs);
  auto const visitNearby = [&](GBspTreeProcessor& processor, GStoreLineVhlr const& line) {
    tree->visit(processor, Ref(line, line.m_attr->getViewportAttr().m_xyTolerance));
  };

  OwnerArr<GStoreLineVhlr> lines, styled, unstyled, leftAlone, ofTags;
  // The refs point to the line objects, not into the array, so they stay valid through the swap
  // and when a line is released into another list.
  lines.swap(chainLines);
  ElementPairSet pairs;
  for (int i = 0; i < lines.size(); ++i) {
    GLineAttrVhlr const& attr = *lines[i]->m_attr;
    if (isLeftAlone(attr)) {
      leftAlone.append(lines.release(i));
    } else if (isOfTag(attr)) {
      ofTags.append(lines.release(i));
    } else {
      GHalloedGapsPreProcessor processor(*lines[i], pairs);
      visitNearby(processor, *lines[i]);
    }
  }

  // Lines that are cut stay to the end: they still cast their halos.
  for (int i = 0; i < lines.size(); ++i) {
    // Set aside in the first pass, and so not cut. Lines left alone may still be casters in the
    // tree.
    if (!lines[i]) continue;
    GStoreLineVhlr const& line = *lines[i];
    GHalloedGapsProcessor processor(line, pairs);
    visitNearby(processor, line);
    // A mark left set would hide this caster from the lines that follow.
    for (Ref* ref : processor.m_found) ref->m_isVisited = false;

    OwnerArr<GStoreLineVhlr>& target = line.m_attr->isStyled() ? styled : unstyled;
    if (processor.m_found.empty()) {
      target.append(lines.release(i));
    } else if (!SegmentOnPage(line).m_isDegenerate) {
      // Only the pieces go on. A degenerate line for which casters were found goes into no list
      // and so vanishes.
      splitAtHaloGaps(line, processor.m_found, *context, target);
    }
  }
  // The lines come back grouped, with styled ones first and tags last; the order of arrival holds
  // only within a group.
  chainLines.appendAll(std::move(styled));
  chainLines.appendAll(std::move(unstyled));
  chainLines.appendAll(std::move(leftAlone));
  chainLines.appendAll(std::move(ofTags));
}
