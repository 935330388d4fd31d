// Problems met while a face set was built, counted by kind.
#pragma once

#include "gensrc/PublicEnums.h"

class TessellatedBuildIssue {
 public:
  TessellatedBuildIssueType::Enum getType() const { return m_type; }
  void setType(TessellatedBuildIssueType::Enum type);  // another type starts its count anew
  int getFaceSetIndex() const { return m_faceSetIndex; }
  void setFaceSetIndex(int index) { m_faceSetIndex = index; }
  int getNumberEncountered() const { return m_numberEncountered; }
  void setNumberEncountered(int number) { m_numberEncountered = number; }

  bool isValidIssue() const;
  bool makesDataUnusable() const;
  bool reportIssueToDataSource() const;
  AString getIssueDescription() const;  // the host's words; empty for an invalid issue
  TessellatedBuildIssue* __cloneForAPIOnly() const;

  // What the functions above do after their checks; code of the builders calls these.
  void setType_(TessellatedBuildIssueType::Enum type);
  bool isValidIssue_() const;
  bool makesDataUnusable_() const;
  bool reportIssueToDataSource_() const;
  AString getIssueDescription_() const;

 private:
  TessellatedBuildIssueType::Enum m_type = TessellatedBuildIssueType::NotSetYet;
  int m_faceSetIndex = -1;
  int m_numberEncountered = 0;
};
