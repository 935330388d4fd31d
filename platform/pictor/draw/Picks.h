// Paths to what was picked.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/Text.h"
#include "pictor/nodes/NodeTypes.h"

class PickFilter;          // the host's, only passed on
class DrawProviderBundle;  // likewise

// By the tags on the way from an element to one of its parts.
class Pick {
 public:
  struct Entry {
    int tag = -1;
    bool isInstance = false;
    auto operator<=>(Entry const&) const = default;
  };

  explicit Pick(ElementId elementId) : m_elementId(elementId) {}
  ElementId getElementId() const { return m_elementId; }
  Arr<Entry> const& getPath() const { return m_path; }

  bool pushTag(int tag);                                  // false: -1, which isn't pushed
  void popTag();                                          // nothing happens to an empty path
  void setInstance();                                     // of the last entry
  bool pushGNode(GNode const* node, int, double const*);  // the tag of the node

  bool operator<(Pick const& o) const;

 private:
  ElementId m_elementId;
  Arr<Entry> m_path;
};

// By the nodes themselves, with the place on the last one.
class GPick {
 public:
  XYZ m_globalPoint;
  double m_uv[2] = {0, 0};
  double m_param = 0;
  bool m_hasUV = false;

  GPick() = default;
  GPick(GPick const& o, bool) : GPick(o) {}
  GPick(GPick const&) = default;
  GPick& operator=(GPick const&) = default;
  void assign(GPick const& o, bool) { *this = o; }
  void reset() { *this = GPick(); }
  void pushGNode(GNode const* node) { m_path.append(node); }
  void popGNode();
  Arr<GNode const*> const& getPath() const { return m_path; }

 private:
  Arr<GNode const*> m_path;
};

class DrawFilter {
 public:
  virtual ~DrawFilter() = default;
  virtual bool passes(GNode const* node, DBView const* view) const = 0;  // false: left out
};

class APICoVisitorBase {
 public:
  virtual ~APICoVisitorBase() = default;
  virtual void visitGNode(GNode const* node) = 0;
  virtual void visitGRep(GRep const* rep) = 0;
};
