// What a build of face sets made, and the problems it met in each set.
#pragma once

#include "basalt/Containers.h"
#include "builders/tessellated/TessellatedBuildIssue.h"
#include "pictor/nodes/GNode.h"

class ADumpContext;

class TessellatedShapeBuilderResult : public ReferenceableClass {
 public:
  explicit TessellatedShapeBuilderResult(int numFaceSets);

  // Takes the objects over.
  void set(TessellatedShapeBuilderOutcome::Enum outcome, bool hasInvalidData, OwnerArr<GNode>& objects);
  void dump(ADumpContext& context) const;

  TessellatedShapeBuilderOutcome::Enum getOutcome() const { return m_outcome; }
  bool getHasInvalidData() const { return m_hasInvalidData; }  // some of the data had to be left out
  bool getAreObjectsAvailable() const { return m_areObjectsAvailable; }
  OwnerArr<GNode> getGeometricalObjects();  // once

  int getNumberOfFaceSets() const;
  bool isFaceSetIndex(int index) const { return isFaceSetIndex_(index); }
  // For each type met one issue, in ascending order of types.
  Arr<TessellatedBuildIssue> getIssuesForFaceSet(int setIndex) const;
  Arr<Arr<TessellatedBuildIssue>>& getIssues() { return m_issues; }

 private:
  void constructor_(int numFaceSets) { m_issues.resize(numFaceSets); }
  OwnerArr<GNode> getGeometricalObjects_();
  int getNumberOfFaceSets_() const { return m_issues.size(); }
  bool isFaceSetIndex_(int index) const { return index >= 0 && index < m_issues.size(); }
  Arr<TessellatedBuildIssue> getIssuesForFaceSet_(int setIndex) const { return m_issues[setIndex]; }

  OwnerArr<GNode> m_objects;
  bool m_hasInvalidData = false;
  TessellatedShapeBuilderOutcome::Enum m_outcome = TessellatedShapeBuilderOutcome::Nothing;
  Arr<Arr<TessellatedBuildIssue>> m_issues;
  bool m_areObjectsAvailable = false;
};
