/*
 * Writes text records of tessellated shape builds, either whole build logs or single face sets.
 * Both entry points first pick a destination through LogTarget and give up quietly when it has no
 * context. dumpShapeBuildLog then prints a header, the state or validity, statistics over the
 * shells and, from level 2 on, each shell; logFaceSetResult prints one face set as raw coordinates
 * or as numbered vertices. The two share the counters in ShapeBuildLog, of which only the log
 * counter is advanced here, by dumpShapeBuildLog.
 */
#include "builders/tessellated/ShapeBuildLogOutput.h"

#include <array>
#include <optional>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/system/AFile.h"
#include "basalt/system/FileNames.h"
#include "builders/tessellated/FacePreparation.h"
#include "builders/tessellated/TessDebugModes.h"
#include "topology/validation/GeomValidationInfo.h"

static char const A_SOURCE[] = "TessShapeUtils";

using IssueType = TessellatedBuildIssueType;

namespace {

// Chooses where the text goes and keeps the file open for as long as the target lives. m_context
// may point into this very object, so a copied target would refer to the context of the one it was
// copied from.
class LogTarget {
 public:
  explicit LogTarget(AString const& fileName) {
    if (fileName.isEmpty()) {
      m_context = &dbgOut();
    } else if (!m_file.open(FileUtil::unsplit(AutoName::journalDirectory(), fileName, "log"), AFile::APPEND)) {
      m_context = &m_fileContext.emplace(&m_file);
    }
  }
  ADumpContext* getContext() const { return m_context; }  // null: the file can't be opened

 private:
  // Declared before the context that writes to it: members are destroyed in reverse order, so the
  // context goes first while the file still exists.
  AFile m_file;
  std::optional<ADumpContext> m_fileContext;
  ADumpContext* m_context = nullptr;
};

// Widens the indentation for one scope. The destructor takes back the same number of columns, so
// functions with early returns leave the context as they found it; a copy would take them back
// twice, hence the deleted constructor.
class Indent {
 public:
  Indent(ADumpContext& context, int columns) : m_context(context), m_columns(columns) { context.addIndent(columns); }
  Indent(Indent const&) = delete;
  ~Indent() { m_context.addIndent(-m_columns); }

 private:
  ADumpContext& m_context;
  int const m_columns;
};

}

// Without the directory.
static AString getShortName(AString const& logName) {
  AString name, ext;
  FileUtil::Split(logName, nullptr, &name, &ext);
  return name + ext;
}

using TypeCounts = std::array<int, IssueType::NumberOfIssueTypes>;

// Index i of the result holds how often type i occurs in the shell. A type outside the enum would
// write past the array, so it is only reported, and the counts can then add up to less than
// m_details.size().
static TypeCounts countTypes(ShellBuildLog const& log) {
  TypeCounts counts{};
  for (BuildIssueDetail const& detail : log.m_details) {
    if (detail.m_type >= 0 && detail.m_type < IssueType::NumberOfIssueTypes)
      ++counts[detail.m_type];
    else
      A_WARN(8, "Something is wrong with the gathered build issues");
  }
  return counts;
}

// --- The log of a build

static void dumpValidity(ADumpContext& out, ShapeBuildLog const& log) {
  auto const getName = [](int code) { return GeomValidationInfo::GeomValidationInfoTypeNames[code]; };
  // Zero means valid, a positive code names the defect and a negative one means that no check was
  // run. Codes from GVI_NUM_TYPES on have no entry in the name table, so they must be caught
  // before getName is called.
  if (int const code = log.m_debugValidity; code == 0)
    out.printf("<Debug Validity=valid>");
  else if (code >= GVI_NUM_TYPES)
    out.printf("<Debug Validity=invalid=unspecified>");
  else if (code > 0)
    out.printf("<Debug Validity=invalid=%s>", getName(code));
  else {
    // The simple check is reported only when there is no debug result. With both codes at -1 the
    // line reads "<Debug Validity=not checked><Simple Validity=not checked>".
    out.printf("<Debug Validity=not checked>");
    out.printf("<Simple Validity=");
    if (int const simple = log.m_simpleValidity; simple < 0)
      out.printf("not checked>");
    else if (simple == 0)
      out.printf("valid>");
    else if (simple < GVI_NUM_TYPES)
      out.printf("invalid=%s>", getName(simple));
    else
      out.printf("invalid-unspecified>");
  }
  out.printf("\n");
}

// The first shell that was aborted or failed decides the line, and the validity is then left out.
// Within one shell, aborted takes precedence over failed.
static void dumpState(ADumpContext& out, ShapeBuildLog const& log) {
  for (ShellBuildLog const& shell : log.m_shellLogs) {
    if (shell.m_wasAborted) return out.printf("<was aborted>\n");
    if (shell.m_failed) return out.printf("<failed>\n");
  }
  dumpValidity(out, log);
}

// Separates the types that count as real trouble from those that are merely noted. A type added to
// the enum counts as real until it is listed here.
static bool isRealIssue(int type) {
  switch (type) {
    case IssueType::AllFine:
    case IssueType::LostAllLoops:
    case IssueType::OuterLoopIsNotFirst:
    case IssueType::InconsistentInnerOuterOriginalLoopCCW:
    case IssueType::NotSetYet:
      return false;
    default:
      return true;
  }
}

// In how many sets each type was met.
static void dumpStatistics(ADumpContext& out, ShapeBuildLog const& log) {
  TypeCounts shellsWithType{};
  int shellsWithIssues = 0, shellsWithRealIssues = 0;
  for (ShellBuildLog const& shell : log.m_shellLogs) {
    TypeCounts const counts = countTypes(shell);
    bool hasIssue = false, hasRealIssue = false;
    for (int type = 0; type < IssueType::NumberOfIssueTypes; ++type) {
      if (counts[type] == 0) continue;
      // A shell adds one per type, however often the type occurs in it. If one shell has a type
      // five times and another has it once, the line for that type shows 2, not 6.
      ++shellsWithType[type];
      hasIssue = true;
      hasRealIssue |= isRealIssue(type);
    }
    shellsWithIssues += hasIssue;
    shellsWithRealIssues += hasRealIssue;
  }
  if (shellsWithIssues == 0) return out.printf("   no issues at all\n");
  if (shellsWithRealIssues > 0)
    out.printf("   %d shells with real issues in the shape\n", shellsWithRealIssues);
  else
    out.printf("   no real shape issues.\n");
  out.printf("   %d shells with issues in the shape\n", shellsWithIssues);
  for (int type = 0; type < IssueType::NumberOfIssueTypes; ++type)
    if (shellsWithType[type] > 0)
      out.printf("      shape=%s : %d\n", IssueType::EnumNames[type].c_str(), shellsWithType[type]);
}

static void dumpDetail(ADumpContext& out, BuildIssueDetail const& detail) {
  out.printf("BuildIssue %d (%s) :", detail.m_type, IssueType::EnumNames[detail.m_type].c_str());
  for (int i = 0; i < detail.m_values.size(); ++i) out.printf(i == 0 ? " %d" : ", %d", detail.m_values[i]);
  out.printf("\n");
}

static void dumpShellBuildLog(ADumpContext& out, ShellBuildLog const& log, bool withDetails, bool withTypes) {
  out.printf("ShellBuildLog:\n");
  Indent const indent(out, 3);
  out.printf("   NumberOfFaces - %d\n", log.NumberOfFaces);
  out.printf("   NumberOfFacesWithInnerLoops - %d\n", log.NumberOfFacesWithInnerLoops);
  out.printf("   NumberOfAddedFaces - %d\n", log.NumberOfAddedFaces);
  out.printf("   NumberOfDroppedFaces - %d\n", log.NumberOfDroppedFaces);
  out.printf("   wasAborted - %d\n", log.m_wasAborted);
  out.printf("   failed - %d\n", log.m_failed);
  if (log.m_details.empty()) return out.printf("   no shell issues\n");

  TypeCounts const counts = countTypes(log);
  // The number of different types is what remains after taking away the zero entries: with 20
  // types and 17 zeros it is 3. Repeated issues of one type raise the first number of the line but
  // not this one.
  int const typeCount = IssueType::NumberOfIssueTypes - static_cast<int>(std::count(counts.begin(), counts.end(), 0));
  out.printf("   shell with shape issues : %d of %d types:\n", log.m_details.size(), typeCount);
  if (withTypes)
    for (int type = 0; type < IssueType::NumberOfIssueTypes; ++type)
      if (counts[type] > 0) out.printf("      shell=%s : %d\n", IssueType::EnumNames[type].c_str(), counts[type]);
  if (!withDetails) return;
  // Comes on top of the 3 columns from above; both are undone when the function returns.
  Indent const detailIndent(out, 9);
  for (BuildIssueDetail const& detail : log.m_details) dumpDetail(out, detail);
}

static void dumpShellLogs(ADumpContext& out, ShapeBuildLog const& log, int logLevel) {
  int const count = log.m_shellLogs.size();
  if (count == 0) return out.printf("ShapeBuildLog - no shell logs\n");
  out.printf("ShapeBuildLog with %d shell logs - isSolid=%d, invalidData=%d, input face qua=%d :\n", count,
             log.m_isSolid, log.m_invalidData, log.m_inputFaces);
  {
    // The block ends this indentation before the one for the shells begins. Without it the shells
    // would stand 15 columns further in instead of 6.
    Indent const indent(out, 9);
    dumpStatistics(out, log);
  }
  if (logLevel < 2) return;
  Indent const indent(out, 6);
  for (int i = 0; i < count; ++i) {
    out.printf("(%d/%d) : ", i, count);
    // Level 2 gives the counts per type and level 3 the single issues in their place, so the
    // longest log doesn't repeat the counts for each shell.
    dumpShellBuildLog(out, log.m_shellLogs[i], /*withDetails=*/logLevel == 3, /*withTypes=*/logLevel == 2);
  }
}

void dumpShapeBuildLog(ShapeBuildLog const& log, AString const& logName, AString const& logFileName, int logLevel) {
  if (logLevel < 1) return;
  LogTarget const target(logFileName);
  // The number is taken before the target is checked, so a log that can't be written still uses
  // one up and leaves a gap in the numbering.
  int const number = ShapeBuildLog::s_logCounter++;
  if (!target.getContext()) return;
  ADumpContext& out = *target.getContext();
  out.printf("%d) Logging <<%s>> :\n   %d input faces, ", number, getShortName(logName).c_str(), log.m_inputFaces);
  dumpState(out, log);
  Indent const indent(out, 6);
  dumpShellLogs(out, log, logLevel);
  // Reached at level 1 too, and also when there are no shell logs, because dumpShellLogs returns
  // only from itself.
  if (log.m_chopIssues.empty()) return;
  out.printf("   %d kinds of chop-validity issues\n", log.m_chopIssues.size());
  for (ShapeBuildLog::ChopIssue const& issue : log.m_chopIssues)
    out.printf("      chop-issue=%s : %d\n", GeomValidationInfo::GeomValidationInfoTypeNames[issue.m_code],
               issue.m_count);
}

// --- The log of face sets

static void dumpRawFaceSet(ADumpContext& out, Arr<TessFaceDesc> const& faceSet) {
  for (int f = 0; f < faceSet.size(); ++f) {
    Arr<Arr<XYZ>> const& loops = faceSet[f].getBoundary();
    out.printf("\tFace %d with %d loops\n", f, loops.size());
    for (int l = 0; l < loops.size(); ++l) {
      out.printf("\t\tLoop %d with %d vertices\n", l, loops[l].size());
      for (XYZ const& pnt : loops[l]) out.printf("\t\t\t%.12f %.12f %.12f\n", pnt.x, pnt.y, pnt.z);
    }
  }
}

// Vertices first, each once, then the loops by their numbers.
static void dumpFaceSetWithSharedVertices(ADumpContext& out, Arr<TessFaceDesc> const& faceSet) {
  Arr<TessFaceData> faceData(faceSet.size());
  Arr<XYZ> vertices, unsharedPoints;
  bool isSomeFaceMeshUnusable;
  // Partitions the points afresh for the output. Null counters and log keep issues found on the
  // way from being recorded a second time for the build. A nonzero result ends the dump, since the
  // vertex numbers would mean nothing.
  if (partitionFacePoints(NUMBER_POINTS_ONLY, faceSet, faceData, vertices, isSomeFaceMeshUnusable, unsharedPoints,
                          /*counters=*/nullptr, /*log=*/nullptr))
    return out.printf("   FAILED!\n");
  int const sharedCount = vertices.size();
  // The unshared points follow the shared ones in a single numbering, so sharedCount has to be
  // read before they are appended.
  vertices.appendAll(unsharedPoints);
  for (int i = 0; i < vertices.size(); ++i)
    out.printf("\t Vertex %d : %.12f %.12f %.12f\n", i, vertices[i].x, vertices[i].y, vertices[i].z);

  for (int f = 0; f < faceSet.size(); ++f) {
    Arr<TessLoopData> const& loops = faceData[f].m_loops;
    out.printf("\tFace %d with %d loops\n", f, loops.size());
    for (int l = 0; l < loops.size(); ++l) {
      out.printf("\t\tLoop %d with %d vertices\n", l, loops[l].m_vertexIds.size());
      // A negative id -k-1 stands for unshared point k, which was printed at sharedCount + k. With
      // 10 shared points, id -3 gives 3 - 1 + 10 = 12, the third vertex after the shared ones.
      for (int const id : loops[l].m_vertexIds) out.printf("\t\t\t#%d\n", id >= 0 ? id : -id - 1 + sharedCount);
    }
  }
}

static AString getResultName(Err result) {
  switch (result) {
    case ERR_SUCCESS:
      return "ERR_SUCCESS";
    case ERR_CANCELLED:
      return "ERR_CANCELLED";
    case ERR_FAILURE:
      return "ERR_FAILURE";
    default:
      return AString::format("other error <%d>\n", result);
  }
}

void logFaceSetResult(AString const& logName, TessShapeFactory::Mode mode, Err result, int faceSetIndex,
                      Arr<TessFaceDesc> const& faceSet, bool hasInvalidData, bool isSolid, int builtFaceCount) {
  // The raw form wins when both modes are set. The modes are tested before the target is made, so
  // no file is opened when neither is on.
  bool const isRaw = TessDebugModes::logNonGeometryFaceSetsRaw.isSet();
  if (!isRaw && !TessDebugModes::logNonGeometryFaceSets.isSet()) return;
  LogTarget const target("logHruFaceSet");
  if (!target.getContext()) return;
  ADumpContext& out = *target.getContext();
  AString const header = getResultName(result) +
                         AString::format(" <<%d>> : mode=%d, faceSet=%d : invalidData=%d, isSolid=%d, builtFaces=%d",
                                         ShapeBuildLog::s_buildCounter.load(), mode, faceSetIndex, hasInvalidData,
                                         isSolid, builtFaceCount);
  // The log counter is only read here. As dumpShapeBuildLog uses the value before advancing it, a
  // face set written ahead of its build's log carries the same number as that log.
  out.printf("Logging Face Set %d) with %d faces - <<%s>> : <<%s>>\n", ShapeBuildLog::s_logCounter.load(),
             faceSet.size(), getShortName(logName).c_str(), header.c_str());
  if (isRaw)
    dumpRawFaceSet(out, faceSet);
  else
    dumpFaceSetWithSharedVertices(out, faceSet);
}
