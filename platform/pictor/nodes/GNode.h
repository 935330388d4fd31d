// The base of the graphics-node tree.
#pragma once

#include "basalt/Objects.h"
#include "pictor/nodes/GInfo.h"

// The host's ear on a node: told before the module changes it.
struct GNodeWatcher {
  virtual void beforeChange(GNode const& node) = 0;

 protected:
  ~GNodeWatcher() = default;
};

class GNode : public AObject {
  A_RUNTIME(GNode, AObject)

  GInfo m_info;
  GNode const* m_pModelNode = nullptr;  // compared, never followed: the model may be gone

  GNode();
  GNode(GNode const& o);  // m_info alone: no watcher, no model node, no caches
  ~GNode() override;
  GNode& operator=(GNode const&) = delete;
  void dump(ADumpContext& context) const override;

  // The order of the virtual operations is fixed; derived classes add theirs behind.
  virtual GNodeType getGNodeType() const;
  virtual void internalAllocViewSpecificData() const;
  virtual void internalFreeViewSpecificData() const;
  // A box found without tessellation; false when there is none. A null output only asks.
  virtual bool getBoundingBoxDirectly(Outline* out) const;
  // Calls visitor.traverse for each sub-node that is not null, in order.
  virtual void traverseSubnodes(GVisitor const& visitor) const;
  virtual int numSubNodes() const;
  virtual GNode* getSubNode(int i);  // entries may be null
  virtual GNode const* getSubNode(int i) const;
  virtual void* getViewSpecificData() const;

  int getTag() const { return m_info.m_tag; }
  void setTag(int tag) { m_info.m_tag = tag; }
  ElementId getGStyleId() const { return m_info.m_gStyleId; }
  void setGStyleId(ElementId id) { m_info.m_gStyleId = id; }
  VisibleType getVisibleType() const;
  void setVisibleType(VisibleType v);
  bool isShown() const { return isFlagSet(GF_SHOWN); }
  bool isFlagSet(uint32_t mask) const { return (m_info.m_flags & mask) != 0; }
  void setFlag(uint32_t mask, bool on) { m_info.m_flags = on ? m_info.m_flags | mask : m_info.m_flags & ~mask; }
  void assignGInfo(GNode const& from) { m_info.assign(from.m_info); }
  void resetGInfo();  // to that of a new node; the tag stays

  // For the module, before it writes to a node: no setter of this layer and no destructor calls it.
  void notifyWatcherBeforeChange() const {
    if (m_pWatcher) m_pWatcher->beforeChange(*this);
  }
  void setWatcher(GNodeWatcher* w) { m_pWatcher = w; }  // stays the host's
  void freeViewSpecificData() const { internalFreeViewSpecificData(); }

 private:
  GNodeWatcher* m_pWatcher = nullptr;
};

// Ascending tags. Null counts as -1, two untagged nodes go by address, other equal tags are equal.
// A set or map in this order must lose a node before the node is deleted or tagged anew.
struct CompareGNodesByTags {
  bool operator()(GNode const* a, GNode const* b) const;
};
using CompareGNodesByTagsOnly = CompareGNodesByTags;

// Says, per thread, on whose behalf nodes are being made.
class GNodeElementContextImplBase {
 public:
  // Puts the former text back when it goes.
  struct CallerInfo {
    char const* m_old;
    explicit CallerInfo(char const* old);
    CallerInfo(CallerInfo const&) = delete;
    ~CallerInfo();
  };
  [[nodiscard]] static CallerInfo setCallerInfo(char const* text);
  static char const* getCallerInfo();
};

struct CategoryIdInitializer {};
