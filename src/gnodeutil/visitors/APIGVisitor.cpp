#include "gnodeutil/visitors/APIGVisitor.h"

#include "pictor/nodes/GFilter.h"

PushPick::PushPick(Pick* pick, GNode const* node)
    : m_pick(pick), m_pushed(pick && pick->pushGNode(node, /*index=*/-1, /*point=*/nullptr)) {}

PushPick::~PushPick() {
  if (m_pushed) m_pick->popTag();
}

static void initAPIGVisitorActionMap(GVisitorActionMap& map) {
  for (GNodeType const type :
       {GNT_BREP, GNT_CURVE, GNT_INSTANCE, GNT_POINT, GNT_POLYCURVE, GNT_POLYLINE, GNT_POLYMESH, GNT_KIND42})
    map.set<&APIGVisitor::visitGNode>(type);
  map.set<&APIGVisitor::visitGFilter>(GNT_FILTER);
  map.set<&APIGVisitor::doNothing>(GNT_ARRAY);
  map.set<&APIGVisitor::doNothing>(GNT_TAVLINK);
}
GVisitorActionMap const APIGVisitor::_m_actionMap(initAPIGVisitorActionMap);

APIGVisitor::APIGVisitor(APICoVisitorBase* coVisitor, APIGVisitorOptions const* options, GNodeContext const* context,
                         Pick const* pick)
    : m_sharedData(new APIGVisitorSharedData{coVisitor, options, this, nullptr}),
      m_context(context ? *context : GNodeContext()) {
  if (options->m_pickRequested && options->m_pickPermitted)
    m_sharedData->m_pick.reset(pick ? new Pick(*pick) : new Pick(ElementId()));
}

APIGVisitor::APIGVisitor(APIGVisitor const& parent, GNode const& node)
    : GVisitor(parent, node),
      m_sharedData(parent.m_sharedData),
      m_savedCurrent(m_sharedData->m_current),
      m_context(parent.m_context, node),
      m_pushPick(m_sharedData->m_pick.get(), &node) {
  m_sharedData->m_current = this;
}

APIGVisitor::~APIGVisitor() {
  if (m_pNode) {
    m_sharedData->m_current = m_savedCurrent;
  } else {
    delete m_sharedData;
  }
}

void APIGVisitor::visitChildNode(APIGVisitor const& parent, GNode const& node) {
  _m_actionMap.run(APIGVisitor(parent, node), node);
}

void APIGVisitor::traverse(GNode const& node) const {
  if (!isExcluded(node)) visitChildNode(*this, node);
}

void APIGVisitor::directTraverse(GNode const& node) const {
  if (!isExcluded(node)) _m_actionMap.run(*this, node);
}

bool APIGVisitor::isExcluded(GNode const& node) const { return isExcludedPerOptions(m_sharedData->m_options, node); }

bool APIGVisitor::isExcludedPerOptions(APIGVisitorOptions const* options, GNode const& node) {
  VisibleType const type = node.getVisibleType();
  return type == VT_HIDDEN || (type != VT_VISIBLE && options && !options->m_includeNonVisible);
}

DBView const* APIGVisitor::getDBView() const { return getOptions().m_view; }
GNodeContext const& APIGVisitor::getGNodeContext() const { return m_sharedData->m_current->m_context; }
Pick const* APIGVisitor::getPick() const { return m_sharedData->m_pick.get(); }
APIGVisitorOptions const& APIGVisitor::getOptions() const { return *m_sharedData->m_options; }
void APIGVisitor::coVisitGNode(GNode const& node) const { node.traverseSubnodes(*m_sharedData->m_current); }

void APIGVisitor::visitGNode(GNode const& node) { m_sharedData->m_coVisitor->visitGNode(&node); }
void APIGVisitor::visitGRep(GRep const& rep) { m_sharedData->m_coVisitor->visitGRep(&rep); }

void APIGVisitor::visitGFilter(GFilter const& filter) {
  if (filter.isGoodView(getOptions().m_filterTestData)) filter.traverseSubnodes(*this);
}
