// The base of the graphics-node tree.
#pragma once

#include <cstdint>

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/Objects.h"
#include "basalt/Text.h"
#include "pictor/nodes/NodeTypes.h"

struct GInfo {                 // "graphics information"
  int32_t m_tag = -1;          // persistent tag, -1 none
  uint32_t m_flags = 0x80004;  // node flag word, table below; default +: shown, active
  ElementId m_gStyleId;        // -1 none
  Owner<Outline> m_box;        // cached box; not stored, not copied
  GInfo();
  GInfo(GInfo const& o);
  GInfo& operator=(GInfo const& o);
  void assign(GInfo const& o);  // everything: tag and active bit too; own cached box dropped
  void clearBBoxInControlId();  // drops the cached box
  static bool getBoundingBox(GNode const& node, Outline* out);  // the cached box only; false: none
  static ARuntimeClass const* s_GetARunTimeClass();
};
struct GNodeWatcher {
  virtual void beforeChange(GNode const& node) = 0;

 protected:
  ~GNodeWatcher() = default;
};

class GNode : public AObject {  // default-constructible; active unless told otherwise
 public:
  GNode();
  GNode(GNode const& o);  // copies m_info alone: no watcher, no model node, no caches
  ~GNode() override;
  GNode& operator=(GNode const&) = delete;
  void dump(ADumpContext& context) const override;
  ARuntimeClass const* getRuntimeClass_() const override;
  static ARuntimeClass const* s_GetARunTimeClass();
  virtual GNodeType getGNodeType() const;  // slot 3
  virtual void internalAllocViewSpecificData() const;
  virtual void internalFreeViewSpecificData() const;  // cached facets of a GFace; else nothing
  virtual bool getBoundingBoxDirectly(
      Outline* out) const;  // a box without tessellation; null out: only asks. Here false
  virtual void traverseSubnodes(
      GVisitor const& visitor) const;  // visitor.traverse on each sub-node that is not null, in order
  virtual int numSubNodes() const;
  virtual GNode* getSubNode(int i);
  virtual GNode const* getSubNode(int i) const;  // entries may be null
  virtual void* getViewSpecificData() const;     // slot 11
  // no further virtual here: derived classes' own slots follow at 12
  int getTag() const;
  void setTag(int tag);
  ElementId getGStyleId() const;
  void setGStyleId(ElementId id);  // plain field access
  VisibleType getVisibleType() const;
  void setVisibleType(VisibleType v);
  bool isShown() const;
  bool isFlagSet(uint32_t mask) const;
  void setFlag(uint32_t mask, bool on);
  void assignGInfo(GNode const& from);     // m_info.assign
  void notifyWatcherBeforeChange() const;  // no watcher: nothing. Cheap: called for every edge made, changed or deleted
  void setWatcher(GNodeWatcher* w);        // the host's; not owned, not stored, not copied
  void freeViewSpecificData() const;       // drops the cached facets
  GInfo m_info;
  GNode const* m_pModelNode = nullptr;  // set by ModelGNodeSetter; compared, NEVER followed (the model may be gone)
 private:
  GNodeWatcher* m_pWatcher = nullptr;
};

struct CompareGNodesByTags {
  bool operator()(GNode const* a, GNode const* b) const;
};                                                    // ascending tag; null counts as -1; two with -1 by address;
using CompareGNodesByTagsOnly = CompareGNodesByTags;  //   any other equal tags are EQUAL. One order under both names
class GNodeElementContextImplBase {
 public:
  struct CallerInfo {
    char const* m_old;
    ~CallerInfo();
    CallerInfo(char const* old);
    CallerInfo(CallerInfo const&) = delete;
  };
  static CallerInfo setCallerInfo(
      char const* text);  // per thread; the returned object puts the old text back. Keep it in a variable
  static char const* getCallerInfo();
};                                // for tests
struct CategoryIdInitializer {};  // start-up object without effect
