/* A tour of the library: draws a picture, works on it, and saves every result as a BMP file in the current directory.
   Each family of operations has a function of its own, called from main. */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>

#include "vek.h"

/* --- Images of three bytes per pixel: red, green, blue ------------------------------------------------------ */

typedef struct Image {
  uint8_t* pixels;
  int32_t stride;
  VekImageSize size;
} Image;

static void require(int holds, const char* what) {
  if (holds) return;
  fprintf(stderr, "demo: %s failed\n", what);
  exit(1);
}

#define CALL(call) require((call) == vekStatusOk, #call)

static Image newImage(int32_t width, int32_t height) {
  Image image = {NULL, 0, {0, 0}};
  image.size.width = width;
  image.size.height = height;
  image.pixels = vekiMalloc_8u_C3(image.size, &image.stride);
  require(image.pixels != NULL, "vekiMalloc_8u_C3");
  return image;
}

static uint8_t* at(Image image, int32_t x, int32_t y) { return image.pixels + y * image.stride + 3 * x; }

static void put32(uint8_t* to, uint32_t value) {
  for (int i = 0; i < 4; ++i) to[i] = (uint8_t)(value >> 8 * i);
}

/* Saves the image and says what it shows. */
static void save(Image image, const char* name, const char* what) {
  const uint32_t rowLength = ((uint32_t)image.size.width * 3 + 3) / 4 * 4, length = rowLength * image.size.height;
  uint8_t header[54] = {'B', 'M'};
  uint8_t* const row = calloc(rowLength, 1);
  FILE* const file = fopen(name, "wb");
  require(row != NULL && file != NULL, name);

  put32(header + 2, sizeof(header) + length);
  put32(header + 10, sizeof(header));
  put32(header + 14, 40);
  put32(header + 18, image.size.width);
  put32(header + 22, image.size.height);
  put32(header + 26, 1 | 24 << 16); /* one plane, 24 bits per pixel */
  put32(header + 34, length);
  fwrite(header, 1, sizeof(header), file);
  for (int32_t y = image.size.height - 1; y >= 0; --y) {
    for (int32_t x = 0; x < image.size.width; ++x)
      for (int channel = 0; channel < 3; ++channel) row[3 * x + channel] = at(image, x, y)[2 - channel];
    fwrite(row, 1, rowLength, file);
  }
  require(!ferror(file) && fclose(file) == 0, name);
  free(row);
  printf("  %-22s %s\n", name, what);
}

/* --- The picture: a boat on a lake in the evening ------------------------------------------------------------- */

typedef struct Colour {
  double red, green, blue;
} Colour;

static Colour colour(double red, double green, double blue) {
  Colour result;
  result.red = red;
  result.green = green;
  result.blue = blue;
  return result;
}

static Colour mix(Colour a, Colour b, double share) {
  share = share < 0 ? 0 : share > 1 ? 1 : share;
  return colour(a.red + (b.red - a.red) * share, a.green + (b.green - a.green) * share,
                a.blue + (b.blue - a.blue) * share);
}

static Colour landscape(double x, double y) {
  const double shore = 205, sunX = 352, fromSun = hypot(x - sunX, y - 96);
  const Colour light = colour(255, 240, 196);

  if (y > 250 && y < 266 && fabs(x - 150) < 50 - (y - 250)) return colour(142, 40, 38);       /* hull */
  if (y > 138 && y < 250 && fabs(x - 150) < 1.5) return colour(74, 52, 40);                   /* mast */
  if (x > 154 && y < 244 && y > 144 + (x - 154) * 2.1) return colour(250, 246, 236);          /* mainsail */
  if (x < 146 && y < 244 && y > 160 + (146 - x) * 2.2) return colour(232, 104, 52);           /* jib */
  if (y > shore) {
    const Colour water = mix(colour(98, 150, 176), colour(20, 54, 98), (y - shore) / 115);
    const double glitter = fabs(x - sunX + 9 * sin(y * 0.7)) / (12 + (y - shore) * 0.3);
    return glitter < 1 && sin(y * 1.1 + x * 0.05) > -0.1 ? mix(light, water, glitter) : water;
  }
  if (y > 190 - 26 * sin(x * 0.012 + 2.4) - 5 * sin(x * 0.05)) return colour(64, 98, 92);     /* near hills */
  if (y > 158 - 34 * sin(x * 0.014 + 0.3) - 9 * sin(x * 0.043)) return colour(122, 138, 172); /* far hills */
  if (fromSun < 32) return light;
  return mix(mix(light, colour(255, 214, 160), 0.3), mix(colour(70, 128, 200), colour(250, 206, 166), y / shore),
             0.45 + fromSun / 160);
}

static Image draw(void) {
  const Image image = newImage(480, 320);
  for (int32_t y = 0; y < image.size.height; ++y) {
    for (int32_t x = 0; x < image.size.width; ++x) {
      Colour sum = colour(0.5, 0.5, 0.5);
      for (int i = 0; i < 16; ++i) { /* smooth edges: the mean of 16 places in the pixel */
        const Colour c = landscape(x + i % 4 / 4.0, y + i / 4 / 4.0);
        sum = colour(sum.red + c.red / 16, sum.green + c.green / 16, sum.blue + c.blue / 16);
      }
      at(image, x, y)[0] = (uint8_t)sum.red;
      at(image, x, y)[1] = (uint8_t)sum.green;
      at(image, x, y)[2] = (uint8_t)sum.blue;
    }
  }
  return image;
}

/* --- The library's families ----------------------------------------------------------------------------------- */

static void borders(Image picture) {
  const int32_t border = 48;
  const uint8_t paper[3] = {244, 238, 224};
  const int32_t width = picture.size.width + 2 * border, height = picture.size.height + 2 * border;

  const Image framed = newImage(width, height);
  CALL(vekiCopyConstBorder_8u_C3R(picture.pixels, picture.stride, picture.size, framed.pixels, framed.stride,
                                  framed.size, border, border, paper));
  save(framed, "border-constant.bmp", "in a border of one colour");
  vekiFree(framed.pixels);

  const Image extended = newImage(width, height);
  CALL(vekiCopyReplicateBorder_8u_C3R(picture.pixels, picture.stride, picture.size, extended.pixels, extended.stride,
                                      extended.size, border, border));
  save(extended, "border-replicated.bmp", "in a border that repeats its edge pixels, as filters need it");
  vekiFree(extended.pixels);
}

static void mirrors(Image picture) {
  const int32_t width = picture.size.width, height = picture.size.height;
  const Image tiles = newImage(2 * width, 2 * height);
  CALL(vekiCopy_8u_C3R(picture.pixels, picture.stride, tiles.pixels, tiles.stride, picture.size));
  CALL(vekiMirror_8u_C3R(picture.pixels, picture.stride, at(tiles, width, 0), tiles.stride, picture.size,
                         vekFlipLeftRight));
  CALL(vekiMirror_8u_C3R(picture.pixels, picture.stride, at(tiles, 0, height), tiles.stride, picture.size,
                         vekFlipTopBottom));
  CALL(vekiMirror_8u_C3R(picture.pixels, picture.stride, at(tiles, width, height), tiles.stride, picture.size,
                         vekFlipBoth));
  save(tiles, "mirrored.bmp", "beside its mirror images: left to right, upside down, and both");
  vekiFree(tiles.pixels);
}

static void transposition(Image picture) {
  const Image transposed = newImage(picture.size.height, picture.size.width);
  CALL(vekiTranspose_8u_C3R(picture.pixels, picture.stride, transposed.pixels, transposed.stride, picture.size));
  save(transposed, "transposed.bmp", "with rows and columns exchanged");
  vekiFree(transposed.pixels);
}

static void arithmetic(Image picture) {
  const uint8_t evening[3] = {150, 112, 84}; /* 128ths, as the scale factor is 7 */
  const Image result = newImage(picture.size.width, picture.size.height);
  CALL(vekiMulC_8u_C3RSfs(picture.pixels, picture.stride, evening, result.pixels, result.stride, result.size, 7));
  save(result, "multiplied.bmp", "in warmer light: each channel times a constant");

  CALL(vekiMirror_8u_C3R(picture.pixels, picture.stride, result.pixels, result.stride, result.size, vekFlipLeftRight));
  CALL(vekiAdd_8u_C3IRSfs(picture.pixels, picture.stride, result.pixels, result.stride, result.size, 1));
  save(result, "added.bmp", "and its mirror image: half of their sum");
  vekiFree(result.pixels);
}

static void thresholds(Image picture) {
  const uint8_t low[3] = {90, 110, 130}, dark[3] = {40, 30, 60}, high[3] = {170, 170, 170}, light[3] = {255, 240, 210};
  const Image poster = newImage(picture.size.width, picture.size.height);
  CALL(vekiThreshold_LTValGTVal_8u_C3R(picture.pixels, picture.stride, poster.pixels, poster.stride, poster.size, low,
                                       dark, high, light));
  save(poster, "poster.bmp", "like a poster: low and high values of each channel replaced");
  vekiFree(poster.pixels);
}

static void filters(Image picture) {
  const VekImageSize mask = {9, 9};
  const Image smooth = newImage(picture.size.width, picture.size.height);
  int32_t size = 0;
  CALL(vekiFilterBoxBorderGetBufferSize(picture.size, mask, vekElement8u, 3, &size));
  uint8_t* const work = malloc(size);
  require(work != NULL, "malloc");
  CALL(vekiFilterBoxBorder_8u_C3R(picture.pixels, picture.stride, smooth.pixels, smooth.stride, picture.size, mask,
                                  vekBorderReplicate, NULL, work));
  save(smooth, "smoothed.bmp", "with each pixel the mean of the 9 x 9 around it");
  free(work);
  vekiFree(smooth.pixels);
}

static void edges(Image picture) {
  const Image found = newImage(picture.size.width, picture.size.height);
  int32_t size = 0;
  CALL(vekiFilterLaplaceBorderGetBufferSize(picture.size, vekMask5x5, vekElement8u, vekElement8u, 3, &size));
  uint8_t* const work = malloc(size);
  require(work != NULL, "malloc");
  CALL(vekiFilterLaplaceBorder_8u_C3R(picture.pixels, picture.stride, found.pixels, found.stride, picture.size,
                                      vekMask5x5, vekBorderReplicate, NULL, work));
  save(found, "edges.bmp", "and where its edges are");
  free(work);
  vekiFree(found.pixels);
}

/* Resizes a whole image in one tile. Larger images can be made in several, each by a thread of its own. */
static void resize(Image from, Image to, VekInterpolationMethod method) {
  const VekImagePoint start = {0, 0};
  int32_t specSize, initSize, workSize;
  CALL(vekiResizeGetSize_8u(from.size, to.size, method, 0, &specSize, &initSize));
  VekResizeSpec* const spec = malloc(specSize);
  uint8_t* const initBuffer = malloc(initSize);
  require(spec != NULL && initBuffer != NULL, "malloc");
  if (method == vekInterpNearest) CALL(vekiResizeNearestInit_8u(from.size, to.size, spec));
  if (method == vekInterpLinear) CALL(vekiResizeLinearInit_8u(from.size, to.size, spec));
  if (method == vekInterpCubic) CALL(vekiResizeCubicInit_8u(from.size, to.size, 0, 0.5f, spec, initBuffer));
  if (method == vekInterpLanczos) CALL(vekiResizeLanczosInit_8u(from.size, to.size, 3, spec, initBuffer));
  if (method == vekInterpSuperSampling) CALL(vekiResizeSuperInit_8u(from.size, to.size, spec));

  CALL(vekiResizeGetBufferSize_8u(spec, to.size, 3, &workSize));
  uint8_t* const work = malloc(workSize);
  require(work != NULL, "malloc");
  if (method == vekInterpNearest)
    CALL(vekiResizeNearest_8u_C3R(from.pixels, from.stride, to.pixels, to.stride, start, to.size, spec, work));
  if (method == vekInterpLinear)
    CALL(vekiResizeLinear_8u_C3R(from.pixels, from.stride, to.pixels, to.stride, start, to.size, vekBorderReplicate,
                                 NULL, spec, work));
  if (method == vekInterpCubic)
    CALL(vekiResizeCubic_8u_C3R(from.pixels, from.stride, to.pixels, to.stride, start, to.size, vekBorderReplicate,
                                NULL, spec, work));
  if (method == vekInterpLanczos)
    CALL(vekiResizeLanczos_8u_C3R(from.pixels, from.stride, to.pixels, to.stride, start, to.size, vekBorderReplicate,
                                  NULL, spec, work));
  if (method == vekInterpSuperSampling)
    CALL(vekiResizeSuper_8u_C3R(from.pixels, from.stride, to.pixels, to.stride, start, to.size, spec, work));
  free(work);
  free(initBuffer);
  free(spec);
}

static Image part(Image image, int32_t x, int32_t y, int32_t width, int32_t height) {
  image.pixels = at(image, x, y);
  image.size.width = width;
  image.size.height = height;
  return image;
}

static void resizes(Image picture) {
  const VekInterpolationMethod methods[] = {vekInterpNearest, vekInterpLinear, vekInterpCubic, vekInterpLanczos};
  const Image reduced = newImage(640, 428), enlarged = newImage(960, 640);
  for (int i = 0; i < 4; ++i) {
    resize(picture, part(reduced, i % 2 * 320, i / 2 * 214, 320, 214), methods[i]);
    resize(part(picture, 120, 140, 60, 40), part(enlarged, i % 2 * 480, i / 2 * 320, 480, 320), methods[i]);
  }
  save(reduced, "reduced.bmp", "at two thirds: nearest pixel, linear, cubic, Lanczos");
  save(enlarged, "enlarged.bmp", "a detail at eight times its size, by the same methods");
  vekiFree(reduced.pixels);
  vekiFree(enlarged.pixels);

  const Image small = newImage(120, 80);
  resize(picture, small, vekInterpSuperSampling);
  save(small, "small.bmp", "at a quarter, each pixel the mean of the area that it covers");
  vekiFree(small.pixels);
}

/* The picture's brightness without its fine detail: only low frequencies of its spectrum are kept. */
static void spectrum(Image picture) {
  const VekImageSize size = picture.size;
  const int32_t stride = size.width * sizeof(float);
  int32_t specSize = 0, initSize = 0, workSize = 0;
  const Image blurred = newImage(size.width, size.height);
  float* const values = malloc((size_t)stride * size.height);

  CALL(vekiDCTFwdGetSize_32f(size, &specSize, &initSize, &workSize));
  VekDct2DSpec* const forward = malloc(specSize);
  VekDct2DSpec* const inverse = malloc(specSize);
  uint8_t* const init = malloc(initSize + 1);
  uint8_t* const work = malloc(workSize);
  require(values && forward && inverse && init && work, "malloc");
  CALL(vekiDCTFwdInit_32f(forward, size, init));
  CALL(vekiDCTInvInit_32f(inverse, size, init));

  for (int32_t y = 0; y < size.height; ++y)
    for (int32_t x = 0; x < size.width; ++x) values[y * size.width + x] = at(picture, x, y)[1];
  CALL(vekiDCTFwd_32f_C1R(values, stride, values, stride, forward, work));
  for (int32_t y = 0; y < size.height; ++y)
    for (int32_t x = 0; x < size.width; ++x)
      if (x >= size.width / 16 || y >= size.height / 16) values[y * size.width + x] = 0;
  CALL(vekiDCTInv_32f_C1R(values, stride, values, stride, inverse, work));
  for (int32_t y = 0; y < size.height; ++y)
    for (int32_t x = 0; x < size.width; ++x) {
      const float value = values[y * size.width + x];
      for (int channel = 0; channel < 3; ++channel)
        at(blurred, x, y)[channel] = (uint8_t)(value < 0 ? 0 : value > 255 ? 255 : value);
    }
  save(blurred, "spectrum.bmp", "its brightness, from the lowest 256th part of its spectrum");

  vekiFree(blurred.pixels);
  free(values);
  free(forward);
  free(inverse);
  free(init);
  free(work);
}

/* Shows the picture as if it hung on a wall, seen from the left. */
static void perspective(Image picture) {
  const double right = picture.size.width - 1, bottom = picture.size.height - 1;
  const double corners[4][2] = {{0, 0}, {right, 0}, {right, bottom}, {0, bottom}};
  const double onWall[4][2] = {{60, 30}, {380, 90}, {380, 270}, {60, 330}};
  const uint8_t wall[3] = {196, 208, 214};
  const VekImagePoint start = {0, 0};
  const Image view = newImage(440, 360);
  int32_t specSize, initSize, workSize;
  CALL(vekiWarpQuadGetSize(picture.size, corners, view.size, onWall, vekWarpKindPerspective, vekElement8u,
                           vekInterpLinear, vekBorderUnchanged, &specSize, &initSize));
  VekWarpSpec* const spec = malloc(specSize);
  require(spec != NULL, "malloc");
  CALL(vekiWarpQuadLinearInit(picture.size, corners, view.size, onWall, vekWarpKindPerspective, vekElement8u, 3,
                              vekBorderUnchanged, NULL, 1, spec));
  CALL(vekiWarpGetBufferSize(spec, view.size, &workSize));
  uint8_t* const work = malloc(workSize);
  require(work != NULL, "malloc");
  CALL(vekiSet_8u_C3R(wall, view.pixels, view.stride, view.size));
  CALL(vekiWarpPerspectiveLinear_8u_C3R(picture.pixels, picture.stride, view.pixels, view.stride, start, view.size,
                                        spec, work));
  save(view, "perspective.bmp", "the picture on a wall, seen from the left");
  free(work);
  free(spec);
  vekiFree(view.pixels);
}

/* A picture is a volume, too: its colours lie along x, its columns along y and its rows along z. */
static void volume(Image picture) {
  const Image view = newImage(picture.size.width / 2, picture.size.height);
  const VekVolumeSize size = {3, picture.size.width, picture.size.height};
  const VekVolumeBox from = {0, 0, 0, 3, picture.size.width, picture.size.height};
  const VekVolumeBox to = {0, 0, 0, 3, view.size.width, view.size.height};
  int32_t workSize;
  CALL(vekrResizeGetBufSize(from, to, 1, vekInterpLinear, &workSize));
  uint8_t* const work = malloc(workSize);
  require(work != NULL, "malloc");
  CALL(vekrResize_8u_C1V(picture.pixels, size, 3, picture.stride, from, view.pixels, 3, view.stride, to, 1, 0.5, 1, 0,
                         0, 0, vekInterpLinear, work));
  save(view, "volume.bmp", "the picture at half its width, resized as a volume");
  free(work);
  vekiFree(view.pixels);
}

int main(void) {
  const Image picture = draw();
  printf("%s at work on a picture:\n", vekiGetLibVersion()->libraryName);
  save(picture, "picture.bmp", "the picture, as this program drew it");
  arithmetic(picture);
  borders(picture);
  mirrors(picture);
  transposition(picture);
  thresholds(picture);
  filters(picture);
  edges(picture);
  resizes(picture);
  spectrum(picture);
  perspective(picture);
  volume(picture);
  vekiFree(picture.pixels);
  return 0;
}
