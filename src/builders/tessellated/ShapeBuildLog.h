// What a build met, in detail: for its issue counts and for its log file.
#pragma once

#include <atomic>
#include <initializer_list>

#include "builders/tessellated/TessellatedBuildIssue.h"

// One occurrence of an issue.
struct BuildIssueDetail {
  BuildIssueDetail() = default;
  BuildIssueDetail(TessellatedBuildIssueType::Enum type, std::initializer_list<int> values) : m_type(type) {
    for (int const value : values) m_values.append(value);
  }

  TessellatedBuildIssueType::Enum m_type = TessellatedBuildIssueType::NotSetYet;
  Arr<int> m_values;  // where it is: indices of face, loop, vertex
};

// The record of one face set.
struct ShellBuildLog {
  Arr<BuildIssueDetail> m_details;
  int NumberOfFaces = 0;
  int NumberOfFacesWithInnerLoops = 0;
  int NumberOfAddedFaces = 0;
  int NumberOfDroppedFaces = 0;
  bool m_wasAborted = false;
  bool m_failed = false;
};

struct ShapeBuildLog {
  struct ChopIssue {
    int m_code;
    int m_count;
  };

  Arr<ShellBuildLog> m_shellLogs;
  int m_simpleValidity = -1;  // not checked; 0 valid; or the code of the fault
  int m_debugValidity = -1;
  int m_chopStatus = 0;  // of the check with a shifted copy
  int m_chopCodeCount = 0;
  Arr<ChopIssue> m_chopIssues;
  int m_chopResult = 0;
  bool m_isSolid = false;
  bool m_invalidData = false;
  int m_inputFaces = 0;

  static std::atomic<int> s_buildCounter;  // builds of this process
  static std::atomic<int> s_logCounter;    // written logs
};

// Counts an issue under its type and keeps its detail in the log. Either may be missing.
void recordBuildIssue(BuildIssueDetail const& detail, ShellBuildLog* log, Arr<TessellatedBuildIssue>* counters);

void initShapeBuildLog(ShapeBuildLog& log, int numFaceSets);
ShellBuildLog* getShellBuildLog(ShapeBuildLog& log, int faceSetIndex);  // null: no such set
void setChopValidity(ShapeBuildLog& log, int status, int result, Arr<int> const& codes);
