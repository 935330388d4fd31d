// Validators, pixel grids, mesh graphs, progress and files.
#pragma once

#include <cstdint>
#include <memory>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/Reports.h"

struct XYZValidation {
  static bool isWithinLengthLimits_(XYZ const&p), isNotZero_(XYZ const&v), isUnit_(XYZ const&v),
      vecsAreOrthogonal_(XYZ const&a, XYZ const&b), pointsAreDifferent_(XYZ const&a, XYZ const&b);
};
struct DoubleValidation {
  static bool isPositiveLength_(double x), isNonZero_(double x);
};  // 0 < x <= 30000; |x| > 1e-9. NaN fails everywhere
struct IntegerValidation {
  static bool isZeroOrOne_(int i);
};
struct TrfValidation {
  static bool isConformal_(Trf const&t), isScalePositive_(Trf const&t);
};  // scale above 1e-9; a mirror passes
struct
    NURBSValidation {  // degrees >= 1; knots finite, ascending, no interior value more than degree times; first < last
  static bool validateNurbsSurfaceData_(int degreeU, int degreeV, Arr<double> const& knotsU, Arr<double> const& knotsV,
                                        Arr<XYZ> const& pnts, Arr<double> const& weights);
  static void validate_isValidNurbsSurfaceData_(FunctionId const& id, int degreeU, char const* nameU, int degreeV,
                                                char const* nameV, Arr<double> const& knotsU, char const* nameKnotsU,
                                                Arr<double> const& knotsV, char const* nameKnotsV, Arr<XYZ> const& pnts,
                                                char const* namePnts, Arr<double> const* weights = nullptr,
                                                char const* nameWeights = nullptr);
};
struct XYZConversion {
  static Arr<double[3]> convertXYZArrToVec3ds_(Arr<XYZ> const& p);
};

class PixelLabeler {
 public:
  virtual ~PixelLabeler();
  virtual Err getLabel(int const pixel[2], int* label) const = 0;
};
class PlanarPixelGrid {
 public:
  Err initialize(int const numPixels[2], double const domain[2][2]);
  void clear();
  Err getPixelDimensions(double d[2]) const;
  Err getPixelDomain(double domain[2][2]) const;
  UV getCenterOfPixelUV(int const pixel[2], Err* err) const;
  UV getGridVertexUV(int const vertex[2]) const;
};  // 5 outside the grid; vertex 0..numPixels inclusive
using PixelatedLoop = Arr<int[2]>;
using PixelatedDomain = Arr<PixelatedLoop>;  // grid vertices, last joined to first
class PixelatedLoopTraverser {
 public:
  PixelatedLoopTraverser(PixelatedLoop const& loop, bool reverse);
  int getVertexIndex() const;
  int getNumVertices() const;  // copyable
  bool isAtStartOfCollinearChain() const;
  void moveToEndOfCollinearChain();
  int getNumEdgesToVertex(int vertexIndex) const;
};  // walking direction; 0..count-1
int getPixelSizeOption();
void setPixelSizeOption(int pixels);  // edge length of a pixel of the domain grids, default 1

struct MeshEdge {
  int m_face[2] = {-1, -1};
  int m_thirdVertex[2] = {-1, -1};
};  // both entries of an edge share one record
class MeshGraph : public crs::Map<int, crs::Map<int, std::shared_ptr<MeshEdge>>> {};  // vertex -> neighbour -> edge
struct MeshGraphUtil {
  static Err addFace(MeshGraph& g, int a, int b, int c, int faceId);
  static void removeEdgeFace(MeshGraph& g, int a, int b, int c);
};  // third face on an edge: ERR_FAILURE
struct MeshGraphFaceAccessor {
  static bool isBoundary(MeshEdge const& e);
  static bool isFaceIdOnEdge(MeshEdge const& e, int faceId, int* slot = nullptr);  // -1 finds an empty slot
  static int getFaceId(MeshEdge const& e, int slot);
  static int getThirdVertex(MeshEdge const& e, int slot);
};

class AProgressCtrl {
 public:
  virtual ~AProgressCtrl();
  virtual void setRange(int lo, int hi);
  virtual void setPos(int pos, int sub = 0);  //; bases do nothing
  virtual void advance(int steps, int sub = 0);
  virtual bool shouldStop();
};  // false. Stop gives ERR_STOPPED 42

class AFile {
 public:
  enum Mode { READ, CREATE, APPEND };
  AFile();
  ~AFile();
  Err open(AString const& path, Mode mode);
  bool isOpen() const;  // for CFile, CStdioFile, CreateFileW
  size_t read(void* to, size_t n);
  Err write(void const* from, size_t n);
  int64_t getLength() const;
  Err close();
};  // close tells a failed last write
struct AutoName {
  static AString tempDirectory();
  static AString journalDirectory();
  static void setJournalDirectory(AString const& dir);
};
struct FileUtil {
  static AString GenerateNameForNewTempFile(AString const& dir, char const* prefix);
  static AString unsplit(AString const& dir, AString const& name, char const* ext);
  static void Split(AString const& path, AString* dir, AString* name, AString* ext);
  static void deleteFile(AString const& path);
};  // ext with its dot; missing file: no error
