// What the host knows about the things it has drawn.
#pragma once

#include "basalt/Containers.h"
#include "pictor/draw/GStyleStackOverrider.h"
#include "pictor/nodes/GFilling.h"

class GContextElementInfo;

class GRepHolder {
 public:
  explicit GRepHolder(GRep const* rep) : m_rep(rep) {}
  GRep const* getGRep() const { return m_rep; }  // may be null

 private:
  GRep const* m_rep;
};

// Implemented by the host. Tasks on several threads ask while a view is drawn: answers must not change then, and no
// operation may write. Of two things, the one in front is named first. The overrides may be null. Here all answers are
// neutral.
class GDrawProvider : public Counted {
 public:
  using Overrides = GStyleStackOverrider;
  enum LineType : int { LT_EDGE = 101, LT_POLYLINE = 102, LT_CURVE = 103, LT_MESH_EDGE = 104 };

  virtual bool wantsHalloedLines() const;
  virtual bool wantsInvisibleLinePass(bool& flag) const;  // both the answer and the flag count
  // Not 0: drawn in front, below everything else. 10: special among those.
  virtual int classifyRepresentation(DBView const* view, GRepHolder const& rep, Overrides const* overrides = nullptr,
                                     bool* = nullptr) const;
  virtual void fillInstanceStyle(DBView const* view, GRepHolder const& rep, Overrides& out, SiftLayer layer,
                                 void const* = nullptr, bool = false, bool = false) const;
  virtual bool isMarkedNode(DBView const* view, GNode const* node) const;  // marked things meet only marked ones
  virtual bool isRepresentationFlagged(DBView const* view, GRepHolder const& rep) const;  // hides none of class 10
  virtual bool showsLinesItHides(DBView const* view, GRepHolder const& rep, Overrides const* overrides = nullptr) const;
  virtual bool hidesStyledLinesOnEdges(GContextElementInfo const* face, ElementId id) const;
  virtual bool isPairExcluded(DBView const* hiderView, GRepHolder const& hider, Overrides const* hiderOverrides,
                              DBView const* hiddenView, GRepHolder const& hidden,
                              Overrides const* hiddenOverrides) const;  // hidden for good
  virtual bool isHidingVetoed(DBView const* hiderView, GRepHolder const& hider, DBView const* hiddenView,
                              GRepHolder const& hidden) const;  // never hidden
  virtual bool hidesOwnStyledLines() const;
  virtual bool drawsLineType(DBView const* view, GRepHolder const& rep, Overrides const* overrides, int type) const;
  virtual bool isCoincidenceVetoed(DBView const* coveringView, GRepHolder const& covering,
                                   Overrides const* coveringOverrides, DBView const* coveredView,
                                   GRepHolder const& covered, Overrides const* coveredOverrides) const;
  virtual bool castsHaloOn(DBView const* casterView, GRepHolder const& caster, Overrides const* casterOverrides,
                           DBView const* receiverView, GRepHolder const& receiver,
                           Overrides const* receiverOverrides) const;
  virtual double getHaloWidth(DBView const* view, GRepHolder const& rep) const;  // model lengths, here and below
  virtual double getHiddenLineHaloWidth(DBView const* view, GRepHolder const& rep) const;
  virtual double getViewHaloWidth(DBView const* view) const;  // widens the search
  virtual int getHiddenLineMode(DBView const* view, GRepHolder const& rep) const;
  virtual ElementId getHiddenLineStyleId(DBView const* view, GRepHolder const& rep) const;
  virtual bool keepsEdgesBetweenBackFaces(DBView const* view, GNode const* node) const;
  // what: 2 for cut faces, else 1. -1: the face's own filling; -2: none.
  virtual ElementId getFillingElementId(DBView const* view, GRepHolder const& rep, int what) const;
  virtual RefPtr<GFillingHolder> makeFilling(GFace const* face, ElementId id) const;
};
