// check_booleans FILE [ID]: Booleans with known answers. Each line of the file is a case:
//
//   id area volume union|difference|intersection SOLID SOLID
//
// Area 0 means that the result is empty. See SampleTextSolids.h for the solids.
//
// Each case runs in a process of its own. Those that aren't right are printed, with the counts at the end:
//   right    a valid solid with this area and volume
//   refused  an error
//   wrong    a success with anything else
//   crashed  a signal, an exception or no answer in time
//
// With an id that case alone runs, in this process, and all warnings are printed.
#include <poll.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cmath>
#include <csignal>
#include <cstdio>
#include <fstream>
#include <sstream>
#include <string>

#include "basalt/diagnostics/DebugMode.h"
#include "booleans/solid/SampleTextSolids.h"
#include "geomops/shells/GeometryServices.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

constexpr int SECONDS_PER_CASE = 20;
constexpr double PLANAR_TOLERANCE = 1e-6, CURVED_TOLERANCE = 1e-3;  // relative

struct Verdict {
  char kind;  // the first letter of its name
  std::string reason;
};

bool isNear(double value, double expected, double tol) {
  return std::abs(value - expected) <= tol * std::abs(expected);
}

Verdict judge(Geometry const& result, double area, double volume, double tol) {
  if (area == 0) return geomIsEmpty(&result) ? Verdict{'r', ""} : Verdict{'w', "not empty"};
  if (geomIsEmpty(&result)) return {'w', "empty"};
  GeomValidationOptions options;
  options.setGeomValidationType(GVT_SOLID);
  options.setToValidateStrictly();
  options.setAllowBorderlineIntersections(true).setCheckForShortEdges(false).setGeomValidateWarnType(
      DebugModes::PrintWarnings.isSet() ? GVW_WARNING : GVW_SILENT);
  GeomValidationInfo info;
  if (!result.validate(options, &info)) {
    return {'w', std::string("invalid: ") +
                     GeomValidationInfo::GeomValidationInfoTypeNames[info.getGeomValidationInfoType()]};
  }
  double foundVolume = 0;
  if (result.computeVolume(&foundVolume, /*allowOpen=*/false)) return {'w', "no volume"};
  double const foundArea = result.computeTotalArea();
  if (isNear(foundArea, area, tol) && isNear(foundVolume, volume, tol)) return {'r', ""};
  std::ostringstream reason;
  reason.precision(10);
  reason << "area " << foundArea << " for " << area << ", volume " << foundVolume << " for " << volume;
  return {'w', reason.str()};
}

Verdict runCase(std::istream& line) {
  double area, volume;
  std::string operation;
  line >> area >> volume >> operation;
  bool isPlanar = true;
  TaggedSolid first = readSolid(line, &isPlanar);
  TaggedSolid const second = readSolid(line, &isPlanar);
  if (!first.m_geom || !second.m_geom) return {'f', "an operand could not be made"};
  if (Err const err = applyBoolean(operation, first, second)) return {'f', "error " + std::to_string(err)};
  return judge(*first.m_geom, area, volume, isPlanar ? PLANAR_TOLERANCE : CURVED_TOLERANCE);
}

std::string readAll(int fd, int seconds) {
  std::string text;
  pollfd waiting = {fd, POLLIN, 0};
  char buffer[256];
  while (poll(&waiting, 1, seconds * 1000) > 0) {
    ssize_t const count = read(fd, buffer, sizeof buffer);
    if (count <= 0) break;
    text.append(buffer, static_cast<size_t>(count));
  }
  return text;
}

// In a process of its own, which hands its verdict over through a pipe.
Verdict runCaseApart(std::istream& line) {
  int ends[2];
  if (pipe(ends)) return {'c', "no pipe"};
  pid_t const child = fork();
  if (child == 0) {
    Verdict const verdict = runCase(line);
    std::string const text = verdict.kind + verdict.reason;
    bool const isSent = write(ends[1], text.data(), text.size()) == static_cast<ssize_t>(text.size());
    _exit(isSent ? 0 : 1);
  }
  close(ends[1]);
  std::string const text = readAll(ends[0], SECONDS_PER_CASE);
  close(ends[0]);
  if (text.empty()) kill(child, SIGKILL);
  int status = 0;
  waitpid(child, &status, 0);
  if (!text.empty()) return {text[0], text.substr(1)};
  bool const isLate = WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL;
  return {'c', isLate ? "no answer" : "signal " + std::to_string(WIFSIGNALED(status) ? WTERMSIG(status) : 0)};
}

}

int main(int numArgs, char** args) {
  std::ifstream file(numArgs == 2 || numArgs == 3 ? args[1] : "");
  if (!file) {
    std::fprintf(stderr, "usage: check_booleans FILE [ID]\n");
    return 2;
  }
  bool const isSingle = numArgs == 3;
  DebugModes::PrintWarnings.set(isSingle);
  int numRight = 0, numRefused = 0, numWrong = 0, numCrashed = 0;
  for (std::string text; std::getline(file, text);) {
    std::istringstream line(text);
    std::string id;
    if (!(line >> id) || id[0] == '#' || (isSingle && id != args[2])) continue;
    Verdict const verdict = isSingle ? runCase(line) : runCaseApart(line);
    bool const isRight = verdict.kind == 'r';
    char const* const name = isRight               ? (++numRight, "right")
                             : verdict.kind == 'f' ? (++numRefused, "refused")
                             : verdict.kind == 'w' ? (++numWrong, "wrong")
                                                   : (++numCrashed, "crashed");
    if (!isRight) std::printf("%s %s: %s\n", id.c_str(), name, verdict.reason.c_str());
  }
  std::printf("%d right, %d refused, %d wrong, %d crashed of %d\n", numRight, numRefused, numWrong, numCrashed,
              numRight + numRefused + numWrong + numCrashed);
  return numWrong + numCrashed ? 1 : 0;
}
