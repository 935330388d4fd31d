// What a viewport showed, kept to be drawn or exported again: attributes, and the geometry that they apply to.
#pragma once

#include <cstdint>

#include "VHLR/bsp/DrawnAttributes.h"

class GContextVhlr;
class GContextVhlrViewportObjList;

// The attributes in force.
class GContextVhlrViewportObjListContext {
 public:
  virtual ~GContextVhlrViewportObjListContext() = default;

  int64_t m_faceId = -1;
  Arr<double> m_dashes;
  int m_patternCode = -1;  // -1: solid
  int m_entId = -1;
  uint32_t m_color = 0;
  float m_lineWidth = 1;
  int m_rasterOperation = 0;
};

// One record. In a file its size, its type and its payload follow each other; values are little-endian and packed.
class GContextVhlrViewportObj {
 public:
  enum Type : int {
    VOT_COLOR = 101,
    VOT_LINE_WIDTH = 102,
    VOT_LINE_PATTERN = 103,
    VOT_LINE = 104,
    VOT_POLYLINE = 105,
    VOT_REGION = 106,
    VOT_POINT = 107,
    VOT_RASTER_OPERATION = 108,
    VOT_ENT_ID = 109,
    VOT_FACE_ID = 110
  };

  // Null for any other type.
  static Owner<GContextVhlrViewportObj> create(int type);
  virtual ~GContextVhlrViewportObj() = default;

  virtual int getType() const = 0;
  int getSize() const;  // of the payload, in bytes
  // False when the payload doesn't have the size that its contents ask for. The record is of no use then.
  bool load(char const* payload, int size);
  void save(char* payload) const;
  // Draws on the context's host.
  virtual void draw(GContextVhlr& context) const = 0;
  // Attributes go into the state; geometry is entered into the list, so that it can be found by what it belongs to.
  virtual void index(GContextVhlrViewportObjListContext& state, GContextVhlrViewportObjList& list) const = 0;

 protected:
  class Payload;
  // Hands over the values in the order of the payload, to be measured, written or read.
  virtual void transfer(Payload& payload) = 0;
};

// The records. New ones hold the defaults of the state.

class GContextVhlrViewportColor : public GContextVhlrViewportObj {
 public:
  uint32_t m_color = 0;

  int getType() const override { return VOT_COLOR; }
  void draw(GContextVhlr& context) const override;
  void index(GContextVhlrViewportObjListContext& state, GContextVhlrViewportObjList& list) const override;

 protected:
  void transfer(Payload& payload) override;
};

class GContextVhlrViewportLineWidth : public GContextVhlrViewportObj {
 public:
  float m_lineWidth = 1;

  int getType() const override { return VOT_LINE_WIDTH; }
  void draw(GContextVhlr& context) const override;
  void index(GContextVhlrViewportObjListContext& state, GContextVhlrViewportObjList& list) const override;

 protected:
  void transfer(Payload& payload) override;
};

class GContextVhlrViewportLinePattern : public GContextVhlrViewportObj {
 public:
  Arr<double> m_dashes;
  int m_code = -1;

  int getType() const override { return VOT_LINE_PATTERN; }
  void draw(GContextVhlr& context) const override;
  void index(GContextVhlrViewportObjListContext& state, GContextVhlrViewportObjList& list) const override;

 protected:
  void transfer(Payload& payload) override;
};

// All points are on the page.
class GContextVhlrViewportLine : public GContextVhlrViewportObj {
 public:
  XYZ m_p0, m_p1;
  double m_params[2] = {0, 1};

  int getType() const override { return VOT_LINE; }
  void draw(GContextVhlr& context) const override;
  void index(GContextVhlrViewportObjListContext& state, GContextVhlrViewportObjList& list) const override;

 protected:
  void transfer(Payload& payload) override;
};

class GContextVhlrViewportPolyline : public GContextVhlrViewportObj {
 public:
  double m_params[2] = {0, 1};
  Arr<double[3]> m_points;

  int getType() const override { return VOT_POLYLINE; }
  void draw(GContextVhlr& context) const override;
  void index(GContextVhlrViewportObjListContext& state, GContextVhlrViewportObjList& list) const override;

 protected:
  void transfer(Payload& payload) override;
};

class GContextVhlrViewportRegion : public GContextVhlrViewportObj {
 public:
  Arr<int> m_counts;  // of the points of each loop
  Arr<double[3]> m_points;
  Arr<double[2]> m_uvs;  // one a point, or empty

  int getType() const override { return VOT_REGION; }
  void draw(GContextVhlr& context) const override;
  void index(GContextVhlrViewportObjListContext& state, GContextVhlrViewportObjList& list) const override;

 protected:
  void transfer(Payload& payload) override;
};

class GContextVhlrViewportPoint : public GContextVhlrViewportObj {
 public:
  XYZ m_pnt;

  int getType() const override { return VOT_POINT; }
  void draw(GContextVhlr& context) const override;
  void index(GContextVhlrViewportObjListContext& state, GContextVhlrViewportObjList& list) const override;

 protected:
  void transfer(Payload& payload) override;
};

class GContextVhlrViewportRasterOperation : public GContextVhlrViewportObj {
 public:
  int m_code = 0;

  int getType() const override { return VOT_RASTER_OPERATION; }
  void draw(GContextVhlr& context) const override;
  void index(GContextVhlrViewportObjListContext& state, GContextVhlrViewportObjList& list) const override;

 protected:
  void transfer(Payload& payload) override;
};

class GContextVhlrViewportEntId : public GContextVhlrViewportObj {
 public:
  int m_entId = 0;

  int getType() const override { return VOT_ENT_ID; }
  void draw(GContextVhlr&) const override {}
  void index(GContextVhlrViewportObjListContext& state, GContextVhlrViewportObjList& list) const override;

 protected:
  void transfer(Payload& payload) override;
};

class GContextVhlrViewportFaceId : public GContextVhlrViewportObj {
 public:
  int64_t m_faceId = 0;

  int getType() const override { return VOT_FACE_ID; }
  void draw(GContextVhlr&) const override {}
  void index(GContextVhlrViewportObjListContext& state, GContextVhlrViewportObjList& list) const override;

 protected:
  void transfer(Payload& payload) override;
};
