// Walks a node tree on behalf of the public interface.
#pragma once

#include "gnodeutil/visitors/GNodeContext.h"
#include "pictor/draw/Picks.h"
#include "pictor/nodes/GFilterTestData.h"
#include "pictor/nodes/GVisitor.h"

class APIGVisitor;
class GFilter;

// Keeps a node on the path of a pick for a scope.
class PushPick {
 public:
  PushPick() = default;
  PushPick(Pick* pick, GNode const* node);  // null: nothing happens
  PushPick(PushPick const&) = delete;
  PushPick& operator=(PushPick const&) = delete;
  ~PushPick();

 private:
  Pick* m_pick = nullptr;
  bool m_pushed = false;
};

struct APIGVisitorOptions {
  DBView const* m_view = nullptr;
  GFilterTestData m_filterTestData;  // for which filters show their nodes
  bool m_pickRequested = false;      // the walk has a pick when it is also permitted
  bool m_pickPermitted = true;
  bool m_includeNonVisible = false;  // nodes of the kind VT_HIDDEN are left out all the same
};

// What the visitors of one walk share.
struct APIGVisitorSharedData {
  APICoVisitorBase* m_coVisitor;
  APIGVisitorOptions const* m_options;
  APIGVisitor* m_current;  // the innermost one
  Owner<Pick> m_pick;
};

// Hands each node to a co-visitor, which learns from the visitor the styles there and the path from the root. Bodies and
// instances come as a whole: the co-visitor may continue into them. Arrays and linked models are left out.
class APIGVisitor : public GVisitor {
 public:
  // Nothing is owned. Without a context no style is in force, without a pick the path starts at no element.
  APIGVisitor(APICoVisitorBase* coVisitor, APIGVisitorOptions const* options, GNodeContext const* context = nullptr,
              Pick const* pick = nullptr);
  APIGVisitor(APIGVisitor const&) = delete;
  void traverse(GNode const& node) const override;
  void directTraverse(GNode const& node) const override;
  ~APIGVisitor() override;
  DBView const* getDBView() const override;
  bool isExcluded(GNode const& node) const override;
  static bool isExcludedPerOptions(APIGVisitorOptions const* options, GNode const& node);

  // At the node where the walk is now, whichever visitor is asked.
  GNodeContext const& getGNodeContext() const;
  Pick const* getPick() const;  // null: the walk has none
  APIGVisitorOptions const& getOptions() const;
  // Goes on into the children of a node from where the walk is now.
  void coVisitGNode(GNode const& node) const;

  void visitGNode(GNode const& node);
  void visitGRep(GRep const& rep);  // called by the host alone
  void visitGFilter(GFilter const& filter);
  void doNothing(GNode const&) {}

 protected:
  APIGVisitor(APIGVisitor const& parent, GNode const& node);
  APIGVisitorSharedData& sharedData() const { return *m_sharedData; }

 private:
  static void visitChildNode(APIGVisitor const& parent, GNode const& node);
  static GVisitorActionMap const _m_actionMap;

  APIGVisitorSharedData* m_sharedData;  // the root's
  APIGVisitor* m_savedCurrent = nullptr;
  GNodeContext m_context;
  PushPick m_pushPick;
};
