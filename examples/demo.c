/* A tour of the library: draws a picture, works on it, and saves every result as a BMP file in the current directory.
   Each family of operations has a function of its own, called from main. */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "vek.h"

/* --- Images of three bytes per pixel: red, green, blue ------------------------------------------------------ */

typedef struct Image {
  /* Copies of an Image share these pixels. The function that called newImage releases them with
     vekiFree, once, and not through a view made by part. */
  uint8_t* pixels;
  /* Bytes from one row to the next. This can be more than 3 * width, and in a view it is the
     stride of the whole image. */
  int32_t stride;
  VekImageSize size;
} Image;

/* Ends the program at the first failure, so callers need no way back and release nothing on
   errors. Unlike assert it is there in every build, and its condition may therefore do real work. */
static void require(int holds, const char* what) {
  if (holds) return;
  fprintf(stderr, "demo: %s failed\n", what);
  exit(1);
}

/* Evaluates the call once and uses its source text as the message. Any status other than
   vekStatusOk ends the program. */
#define CALL(call) require((call) == vekStatusOk, #call)

/* The library chooses the stride and reports it through the pointer. Such pixels go back through
   vekiFree, whereas blocks from malloc go back through free. */
static Image newImage(int32_t width, int32_t height) {
  Image image = {NULL, 0, {0, 0}};
  image.size.width = width;
  image.size.height = height;
  image.pixels = vekiMalloc_8u_C3(image.size, &image.stride);
  require(image.pixels != NULL, "vekiMalloc_8u_C3");
  return image;
}

/* Points to the red byte of a pixel, with green and blue after it. Nothing checks the position, so
   it must lie within the image. Used with an image's stride, the result also serves as the start
   of a region. */
static uint8_t* at(Image image, int32_t x, int32_t y) { return image.pixels + y * image.stride + 3 * x; }

/* Writes the lowest byte first, as BMP wants it, whatever the byte order of the machine: 54
   becomes 54, 0, 0, 0. */
static void put32(uint8_t* to, uint32_t value) {
  for (int i = 0; i < 4; ++i) to[i] = (uint8_t)(value >> 8 * i);
}

/* Saves the image and says what it shows. */
static void save(Image image, const char* name, const char* what) {
  /* BMP rows are filled up to a multiple of four bytes. A width of 25 gives 75 bytes, and (75 + 3)
     / 4 * 4 = 76. */
  const uint32_t rowLength = ((uint32_t)image.size.width * 3 + 3) / 4 * 4, length = rowLength * image.size.height;
  /* Fields that are not set below stay zero, among them the compression, where zero means plain
     pixels. */
  uint8_t header[54] = {'B', 'M'};
  /* Cleared, because the loop below does not write the filling bytes at the end of a row. */
  uint8_t* const row = calloc(rowLength, 1);
  FILE* const file = fopen(name, "wb");
  require(row != NULL && file != NULL, name);

  put32(header + 2, sizeof(header) + length);
  /* The pixels start right behind the headers: 14 bytes for the file and 40 for the image make 54. */
  put32(header + 10, sizeof(header));
  put32(header + 14, 40);
  put32(header + 18, image.size.width);
  put32(header + 22, image.size.height);
  /* Two fields of 16 bits in one write. The value 0x00180001 is stored as 1, 0, 24, 0. */
  put32(header + 26, 1 | 24 << 16); /* one plane, 24 bits per pixel */
  put32(header + 34, length);
  fwrite(header, 1, sizeof(header), file);
  /* A positive height in the header means that the lowest row comes first, hence the loop from the
     bottom up. */
  for (int32_t y = image.size.height - 1; y >= 0; --y) {
    /* BMP stores blue, green, red, so 2 - channel reverses the order of the three bytes. */
    for (int32_t x = 0; x < image.size.width; ++x)
      for (int channel = 0; channel < 3; ++channel) row[3 * x + channel] = at(image, x, y)[2 - channel];
    fwrite(row, 1, rowLength, file);
  }
  /* Closing writes out what is still buffered, so its result counts as well: a full disk may show
     only here. */
  require(!ferror(file) && fclose(file) == 0, name);
  free(row);
  printf("  %-22s %s\n", name, what);
}

/* --- The picture: a boat on a lake in the evening ------------------------------------------------------------- */

typedef struct Colour {
  /* On the scale of a byte, 0 to 255, but with fractions, so that mixing and averaging lose
     nothing to rounding. */
  double red, green, blue;
} Colour;

static Colour colour(double red, double green, double blue) {
  Colour result;
  result.red = red;
  result.green = green;
  result.blue = blue;
  return result;
}

/* A share of 0 gives a and 1 gives b. Shares outside that range are clipped, which landscape
   relies on: its sky passes more than 1 for places far from the sun. */
static Colour mix(Colour a, Colour b, double share) {
  share = share < 0 ? 0 : share > 1 ? 1 : share;
  return colour(a.red + (b.red - a.red) * share, a.green + (b.green - a.green) * share,
                a.blue + (b.blue - a.blue) * share);
}

/* Gives the colour at one place of the scene, with y growing downwards and the measures made for
   480 x 320. The tests run from front to back and the first that holds wins, so their order
   decides what hides what: the boat stands before the water, and the hills before the sun. */
static Colour landscape(double x, double y) {
  const double shore = 205, sunX = 352, fromSun = hypot(x - sunX, y - 96);
  const Colour light = colour(255, 240, 196);

  /* Half as wide as 50 at the top, and one less for each row further down: at y = 260 it reaches
     40 to each side of the mast. */
  if (y > 250 && y < 266 && fabs(x - 150) < 50 - (y - 250)) return colour(142, 40, 38);       /* hull */
  if (y > 138 && y < 250 && fabs(x - 150) < 1.5) return colour(74, 52, 40);                   /* mast */
  /* A triangle whose sloping side falls 2.1 rows per column, from y = 144 at the mast's side. At y
     = 244 it ends near x = 154 + 100 / 2.1 = 201.6. */
  if (x > 154 && y < 244 && y > 144 + (x - 154) * 2.1) return colour(250, 246, 236);          /* mainsail */
  if (x < 146 && y < 244 && y > 160 + (146 - x) * 2.2) return colour(232, 104, 52);           /* jib */
  if (y > shore) {
    /* The picture ends 115 rows below the shore, so the darker colour is reached just at its lower
       edge. */
    const Colour water = mix(colour(98, 150, 176), colour(20, 54, 98), (y - shore) / 115);
    /* Distance from a wavering line below the sun, relative to the half width of the reflection.
       That is 12 at the shore and 12 + 115 * 0.3 = 46.5 at the lower edge. Below 1 the place lies
       in the reflection, which fades into the water towards 1. */
    const double glitter = fabs(x - sunX + 9 * sin(y * 0.7)) / (12 + (y - shore) * 0.3);
    /* The second sine leaves gaps between the rows, which break the reflection into streaks. */
    return glitter < 1 && sin(y * 1.1 + x * 0.05) > -0.1 ? mix(light, water, glitter) : water;
  }
  if (y > 190 - 26 * sin(x * 0.012 + 2.4) - 5 * sin(x * 0.05)) return colour(64, 98, 92);     /* near hills */
  if (y > 158 - 34 * sin(x * 0.014 + 0.3) - 9 * sin(x * 0.043)) return colour(122, 138, 172); /* far hills */
  if (fromSun < 32) return light;
  /* The glow around the sun gives way to the sky with distance. The sky's share is 0.65 at the
     edge of the disc, where fromSun is 32, and reaches 1 at 88, as 0.45 + 88 / 160 = 1. */
  return mix(mix(light, colour(255, 214, 160), 0.3), mix(colour(70, 128, 200), colour(250, 206, 166), y / shore),
             0.45 + fromSun / 160);
}

static Image draw(void) {
  const Image image = newImage(480, 320);
  for (int32_t y = 0; y < image.size.height; ++y) {
    for (int32_t x = 0; x < image.size.width; ++x) {
      /* Starting from a half makes the casts below round to the nearest value, as they cut off
         fractions: a mean of 141.7 becomes 142.2 and then 142. Even a mean of 255 stays within a
         byte. */
      Colour sum = colour(0.5, 0.5, 0.5);
      for (int i = 0; i < 16; ++i) { /* smooth edges: the mean of 16 places in the pixel */
        /* i % 4 chooses the column in the pixel and the whole number i / 4 the row. For i = 6 the
           place is x + 0.5, y + 0.25. */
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
  /* Only two of the four borders are passed. The others follow from the sizes: 576 - 480 - 48
     leaves 48 on the opposite side, too. */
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
  /* Room for two by two tiles, each of the picture's size. The four calls below fill one each, so
     together they cover the image. */
  const Image tiles = newImage(2 * width, 2 * height);
  CALL(vekiCopy_8u_C3R(picture.pixels, picture.stride, tiles.pixels, tiles.stride, picture.size));
  /* Starting at the tile's first pixel and stepping by the stride of the large image keeps the
     writes within that tile. */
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
  /* The size is that of the source. The destination has it the other way round, here 320 x 480. */
  CALL(vekiTranspose_8u_C3R(picture.pixels, picture.stride, transposed.pixels, transposed.stride, picture.size));
  save(transposed, "transposed.bmp", "with rows and columns exchanged");
  vekiFree(transposed.pixels);
}

static void arithmetic(Image picture) {
  const uint8_t evening[3] = {150, 112, 84}; /* 128ths, as the scale factor is 7 */
  const Image result = newImage(picture.size.width, picture.size.height);
  /* A scale factor of 7 divides the products by 2 to the 7th. A red of 200 becomes 200 * 150 /
     128, about 234, while a blue of 200 falls to about 131. */
  CALL(vekiMulC_8u_C3RSfs(picture.pixels, picture.stride, evening, result.pixels, result.stride, result.size, 7));
  save(result, "multiplied.bmp", "in warmer light: each channel times a constant");

  /* The saved product is no longer needed, so the same image takes the mirrored picture, to which
     the next call adds in place. */
  CALL(vekiMirror_8u_C3R(picture.pixels, picture.stride, result.pixels, result.stride, result.size, vekFlipLeftRight));
  /* The scale factor 1 halves each sum: 200 and 100 give 150, though the sum of 300 would not fit
     in a byte. */
  CALL(vekiAdd_8u_C3IRSfs(picture.pixels, picture.stride, result.pixels, result.stride, result.size, 1));
  save(result, "added.bmp", "and its mirror image: half of their sum");
  vekiFree(result.pixels);
}

static void thresholds(Image picture) {
  const uint8_t low[3] = {90, 110, 130}, dark[3] = {40, 30, 60}, high[3] = {170, 170, 170}, light[3] = {255, 240, 210};
  const Image poster = newImage(picture.size.width, picture.size.height);
  /* Each channel has its own limits. A red below 90 becomes 40, one above 170 becomes 255, and
     those between stay as they are. */
  CALL(vekiThreshold_LTValGTVal_8u_C3R(picture.pixels, picture.stride, poster.pixels, poster.stride, poster.size, low,
                                       dark, high, light));
  save(poster, "poster.bmp", "like a poster: low and high values of each channel replaced");
  vekiFree(poster.pixels);
}

/* Takes 16 bins of each channel's values, and spreads them so that all values are equally frequent. */
static void equalisation(Image picture) {
  enum { levelCount = 17 };
  const int32_t counts[3] = {levelCount, levelCount, levelCount};
  /* The upper limit is 256 and not 255, so that each of the 16 bins is exactly 16 values wide and
     255 falls into the last. */
  const float lower[3] = {0, 0, 0}, upper[3] = {256, 256, 256};
  int32_t specSize, bufferSize;
  /* The library does not allocate here: it tells the sizes, the caller provides the memory, and
     the init function fills in the spec. The other families below follow the same order. */
  CALL(vekiHistogramGetBufferSize(vekElement8u, picture.size, counts, 3, 0, &specSize, &bufferSize));
  VekHistogramSpec* const histogram = malloc(specSize);
  uint8_t* const work = malloc(bufferSize);
  require(histogram != NULL && work != NULL, "malloc");
  uint32_t bins[3][levelCount - 1];
  uint32_t* const allBins[3] = {bins[0], bins[1], bins[2]};
  CALL(vekiHistogramUniformInit(vekElement8u, lower, upper, counts, 3, histogram));
  CALL(vekiHistogram_8u_C3R(picture.pixels, picture.stride, picture.size, allBins, histogram, work));

  int32_t levels[levelCount], values[3][levelCount];
  const int32_t* const allLevels[3] = {levels, levels, levels};
  const int32_t* const allValues[3] = {values[0], values[1], values[2]};
  /* The same limits as those of the bins, from 0 to 256, so a count can be read as the number of
     pixels between two levels. */
  for (int k = 0; k < levelCount; ++k) levels[k] = 16 * k;
  for (int channel = 0; channel < 3; ++channel) {
    /* The number of pixels in all bins before level k. As a double it can be multiplied by 255
       without overflow. */
    double below = 0;
    for (int k = 0; k < levelCount; ++k) {
      /* The share of darker pixels, stretched to 0 to 255. If 38400 of the 153600 pixels lie below
         a level, its value is 255 / 4, cut to 63. The first level gets 0 and the last 255, so the
         curve never falls. */
      values[channel][k] = (int32_t)(255 * below / picture.size.width / picture.size.height);
      /* There is one level more than there are bins, so the last level has no count to add. */
      if (k < levelCount - 1) below += bins[channel][k];
    }
  }
  /* The variable can be used again, since the histogram's spec has been allocated. Linear
     interpolation joins the 17 points to a curve: 72 lies halfway between the levels 64 and 80 and
     gets the mean of their values. */
  CALL(vekiLUT_GetSize(vekInterpLinear, vekElement8u, vekChannelsC3, picture.size, counts, &specSize));
  VekLutSpec* const curves = malloc(specSize);
  require(curves != NULL, "malloc");
  CALL(vekiLUT_Init_8u(vekInterpLinear, vekChannelsC3, picture.size, allValues, allLevels, counts, curves));

  const Image equalised = newImage(picture.size.width, picture.size.height);
  CALL(vekiLUT_8u_C3R(picture.pixels, picture.stride, equalised.pixels, equalised.stride, equalised.size, curves));
  save(equalised, "equalised.bmp", "with the values of each channel spread evenly by a curve");
  vekiFree(equalised.pixels);
  free(curves);
  free(work);
  free(histogram);
}

static void statistics(Image picture, Image other) {
  double mean[3], distance[3];
  CALL(vekiMean_8u_C3R(picture.pixels, picture.stride, picture.size, mean));
  /* The picture comes second, as the reference to which the difference is related. */
  CALL(vekiNormRel_L2_8u_C3R(other.pixels, other.stride, picture.pixels, picture.stride, picture.size, distance));
  /* The percentage is that of the green channel alone, which stands for all three. */
  printf("  the mean colour is %.0f, %.0f, %.0f; smoothing changes the picture by %.1f %%\n", mean[0], mean[1],
         mean[2], 100 * distance[1]);
}

static void filters(Image picture) {
  const VekImageSize mask = {9, 9};
  /* One image takes the results of all three filters in turn, so each must be saved, and the first
     also measured, before the next call overwrites it. */
  const Image smooth = newImage(picture.size.width, picture.size.height);
  int32_t size = 0;
  CALL(vekiFilterBoxBorderGetBufferSize(picture.size, mask, vekElement8u, 3, &size));
  uint8_t* const work = malloc(size);
  require(work != NULL, "malloc");
  /* Repeating the edge pixels needs no border colour, hence NULL. */
  CALL(vekiFilterBoxBorder_8u_C3R(picture.pixels, picture.stride, smooth.pixels, smooth.stride, picture.size, mask,
                                  vekBorderReplicate, NULL, work));
  save(smooth, "smoothed.bmp", "with each pixel the mean of the 9 x 9 around it");
  statistics(picture, smooth);
  free(work);

  CALL(vekiFilterMedianBorderGetBufferSize(picture.size, mask, vekElement8u, 3, &size));
  uint8_t* const medianWork = malloc(size);
  require(medianWork != NULL, "malloc");
  CALL(vekiFilterMedianBorder_8u_C3R(picture.pixels, picture.stride, smooth.pixels, smooth.stride, picture.size, mask,
                                     vekBorderReplicate, NULL, medianWork));
  save(smooth, "median.bmp", "their median instead, which leaves edges sharp");
  free(medianWork);

  /* This filter looks at the pixels around the region, so it leaves out an edge of 4. */
  const VekImageSize inner = {picture.size.width - 8, picture.size.height - 8};
  /* The middle of the 9 x 9 mask, counted from 0. The mask reaches 4 pixels to each side of it,
     which is why the region is 8 smaller both ways. */
  const VekImagePoint centre = {4, 4};
  float noise[3] = {0, 0, 0};
  CALL(vekiFilterWienerGetBufferSize(inner, mask, 3, &size));
  uint8_t* const wienerWork = malloc(size);
  require(wienerWork != NULL, "malloc");
  /* Source and destination both start at (4, 4), so results keep their places. The edge that is
     left out still shows the median from the call before. */
  CALL(vekiFilterWiener_8u_C3R(at(picture, 4, 4), picture.stride, at(smooth, 4, 4), smooth.stride, inner, mask, centre,
                               noise, wienerWork));
  save(smooth, "wiener.bmp", "smoothed only where it varies little");
  free(wienerWork);
  vekiFree(smooth.pixels);
}

/* Only with neighbours of a similar colour. */
static void withoutNoise(Image picture) {
  const Image clean = newImage(picture.size.width, picture.size.height);
  int32_t specSize, workSize;
  /* Radius, pixel type, channels and norm here must be the same as for the init function below,
     because the spec's memory is measured for them. */
  CALL(vekiFilterBilateralBorderGetBufferSize(vekBilateralGaussian, picture.size, 4, vekElement8u, 3, vekNormKindL1,
                                              &specSize, &workSize));
  VekBilateralSpec* const spec = malloc(specSize);
  uint8_t* const work = malloc(workSize);
  require(spec != NULL && work != NULL, "malloc");
  CALL(vekiFilterBilateralBorderInit(vekBilateralGaussian, picture.size, 4, vekElement8u, 3, vekNormKindL1, 2500, 9,
                                     spec));
  CALL(vekiFilterBilateralBorder_8u_C3R(picture.pixels, picture.stride, clean.pixels, clean.stride, picture.size,
                                        vekBorderReplicate, NULL, spec, work));
  save(clean, "bilateral.bmp", "smoothed where colours are alike");
  free(work);
  free(spec);
  vekiFree(clean.pixels);
}

/* With a kernel of one's own: neighbours to one side count against those to the other. */
static void relief(Image picture) {
  /* The weights add up to 1, so an even area keeps its brightness. Where the picture gets brighter
     towards the lower right the result rises above it, and in the opposite case it falls below. */
  const int16_t kernel[9] = {-2, -1, 0, -1, 1, 1, 0, 1, 2};
  const VekImageSize size = {3, 3};
  const uint8_t unused[3] = {0};
  const Image embossed = newImage(picture.size.width, picture.size.height);
  int32_t specSize, workSize;
  CALL(vekiFilterBorderGetSize(size, picture.size, vekElement8u, vekElement16s, 3, &specSize, &workSize));
  VekFilterBorderSpec* const spec = malloc(specSize);
  uint8_t* const work = malloc(workSize);
  require(spec != NULL && work != NULL, "malloc");
  /* The kernel's weights are whole numbers, and 1 is their divisor. It fits because they already
     add up to 1. */
  CALL(vekiFilterBorderInit_16s(kernel, size, 1, vekElement8u, 3, vekRoundNearestEven, spec));
  CALL(vekiFilterBorder_8u_C3R(picture.pixels, picture.stride, embossed.pixels, embossed.stride, picture.size,
                               vekBorderReplicate, unused, spec, work));
  save(embossed, "relief.bmp", "with its edges raised, by a kernel of this program's own");
  free(work);
  free(spec);
  vekiFree(embossed.pixels);
}

static void edges(Image picture) {
  const Image found = newImage(picture.size.width, picture.size.height);
  int32_t size = 0;
  /* Source and result are both bytes, so negative values of the filter have no place in the
     result. */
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
  /* First the sizes of spec and init buffer, then the init function for the method, then the size
     of the work buffer, and last the resize itself. Each step needs what the one before it has
     produced. */
  CALL(vekiResizeGetSize_8u(from.size, to.size, method, 0, &specSize, &initSize));
  VekResizeSpec* const spec = malloc(specSize);
  uint8_t* const initBuffer = malloc(initSize);
  require(spec != NULL && initBuffer != NULL, "malloc");
  /* Just one of these five conditions must hold. For any other method the spec would stay
     unfilled, so a new method needs a line here and another below. */
  if (method == vekInterpNearest) CALL(vekiResizeNearestInit_8u(from.size, to.size, spec));
  if (method == vekInterpLinear) CALL(vekiResizeLinearInit_8u(from.size, to.size, spec));
  if (method == vekInterpCubic) CALL(vekiResizeCubicInit_8u(from.size, to.size, 0, 0.5f, spec, initBuffer));
  if (method == vekInterpLanczos) CALL(vekiResizeLanczosInit_8u(from.size, to.size, 3, spec, initBuffer));
  if (method == vekInterpSuperSampling) CALL(vekiResizeSuperInit_8u(from.size, to.size, spec));

  /* Asks the spec, so it can come only after the init function. */
  CALL(vekiResizeGetBufferSize_8u(spec, to.size, 3, &workSize));
  uint8_t* const work = malloc(workSize);
  require(work != NULL, "malloc");
  /* Starting at (0, 0) with the full size makes the whole image one tile. Nearest and super
     sampling take no border arguments, unlike the other three. */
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

/* Gives a view of a rectangle without copying pixels. Only the copy of the struct changes, and the
   stride stays that of the whole image. The rectangle must lie within the image, and the view is
   valid only until the whole image is freed. */
static Image part(Image image, int32_t x, int32_t y, int32_t width, int32_t height) {
  image.pixels = at(image, x, y);
  image.size.width = width;
  image.size.height = height;
  return image;
}

static void resizes(Image picture) {
  /* The order settles the place in the sheets: upper left, upper right, lower left, lower right. */
  const VekInterpolationMethod methods[] = {vekInterpNearest, vekInterpLinear, vekInterpCubic, vekInterpLanczos};
  const Image reduced = newImage(640, 428), enlarged = newImage(960, 640);
  for (int i = 0; i < 4; ++i) {
    /* i % 2 gives the column and i / 2 the row, so i = 2 starts at (0, 214). The sheet is exactly
       two tiles wide and two high. */
    resize(picture, part(reduced, i % 2 * 320, i / 2 * 214, 320, 214), methods[i]);
    /* The detail of 60 x 40 becomes 480 x 320, so both sides grow by the same factor of eight. */
    resize(part(picture, 120, 140, 60, 40), part(enlarged, i % 2 * 480, i / 2 * 320, 480, 320), methods[i]);
  }
  save(reduced, "reduced.bmp", "at two thirds: nearest pixel, linear, cubic, Lanczos");
  save(enlarged, "enlarged.bmp", "a detail at eight times its size, by the same methods");
  vekiFree(reduced.pixels);
  vekiFree(enlarged.pixels);

  /* 480 / 120 and 320 / 80 are both 4, so a result pixel covers 16 pixels of the picture. */
  const Image small = newImage(120, 80);
  resize(picture, small, vekInterpSuperSampling);
  save(small, "small.bmp", "at a quarter, each pixel the mean of the area that it covers");
  vekiFree(small.pixels);
}

/* Between pictures and floats, row after row without gaps. */
static void getBrightness(Image from, float* to) {
  /* The green channel alone serves as brightness. The caller provides room for width * height
     floats. */
  for (int32_t y = 0; y < from.size.height; ++y)
    for (int32_t x = 0; x < from.size.width; ++x) *to++ = at(from, x, y)[1];
}
/* Writes the same value to all three channels, which gives grey. Clipping comes before the cast,
   because converting a float outside the range of a byte is undefined in C, and the transforms can
   overshoot. */
static void setBrightness(Image to, const float* from) {
  for (int32_t y = 0; y < to.size.height; ++y)
    for (int32_t x = 0; x < to.size.width; ++x, ++from)
      for (int channel = 0; channel < 3; ++channel)
        at(to, x, y)[channel] = (uint8_t)(*from < 0 ? 0 : *from > 255 ? 255 : *from);
}

/* The picture's brightness without its fine detail: only low frequencies of its spectrum are kept. */
static void spectrum(Image picture) {
  const VekImageSize size = picture.size;
  /* In bytes, for the library. As rows have no gaps, the code's own loops can use y * width + x. */
  const int32_t stride = size.width * sizeof(float);
  int32_t specSize = 0, initSize = 0, workSize = 0;
  const Image blurred = newImage(size.width, size.height);
  float* const values = malloc((size_t)stride * size.height);

  CALL(vekiDCTFwdGetSize_32f(size, &specSize, &initSize, &workSize));
  VekDct2DSpec* const forward = malloc(specSize);
  VekDct2DSpec* const inverse = malloc(specSize);
  /* One byte more, because the size may be 0 and malloc(0) may return NULL, which would look like
     a failure. */
  uint8_t* const init = malloc(initSize + 1);
  uint8_t* const work = malloc(workSize);
  require(values && forward && inverse && init && work, "malloc");
  /* The buffer serves only while a spec is being prepared, so both init calls can use it one after
     the other. */
  CALL(vekiDCTFwdInit_32f(forward, size, init));
  CALL(vekiDCTInvInit_32f(inverse, size, init));

  getBrightness(picture, values);
  /* Source and destination are the same, so the spectrum replaces the brightness and no second
     plane is needed. */
  CALL(vekiDCTFwd_32f_C1R(values, stride, values, stride, forward, work));
  /* Low frequencies stand in the upper left corner. Of 480 x 320 coefficients, 30 x 20 = 600 stay,
     which is one in 256, and the rest become 0. */
  for (int32_t y = 0; y < size.height; ++y)
    for (int32_t x = 0; x < size.width; ++x)
      if (x >= size.width / 16 || y >= size.height / 16) values[y * size.width + x] = 0;
  CALL(vekiDCTInv_32f_C1R(values, stride, values, stride, inverse, work));
  setBrightness(blurred, values);
  save(blurred, "spectrum.bmp", "its brightness, from the lowest 256th part of its spectrum");

  vekiFree(blurred.pixels);
  free(values);
  free(forward);
  free(inverse);
  free(init);
  free(work);
}

/* The picture's brightness in four bands: itself at half the size, and the edges across, down and both ways. */
static void wavelet(Image picture) {
  /* One filter takes the mean of two neighbours and the other half their difference: 100 and 60
     give 80 and, up to its sign, 20. With these weights the reduced picture keeps its brightness
     and can be shown as it is. */
  const float sum[2] = {0.5f, 0.5f}, difference[2] = {0.5f, -0.5f};
  const int32_t width = picture.size.width, height = picture.size.height, stride = width * sizeof(float);
  /* Each band has half the width and half the height, so the four fill the plane exactly when both
     are even, as 480 and 320 are. */
  const VekImageSize half = {width / 2, height / 2};
  const Image result = newImage(width, height);
  int32_t specSize, workSize;
  CALL(vekiWTFwdGetSize_32f(1, 2, 1, 2, 1, &specSize, &workSize));
  float* const values = malloc((size_t)stride * height);
  float* const bands = malloc((size_t)stride * height);
  VekWaveletFwdSpec* const spec = malloc(specSize);
  uint8_t* const work = malloc(workSize);
  require(values && bands && spec && work, "malloc");

  getBrightness(picture, values);
  /* The four bands share one plane as its quarters. This is the start of the lower left one, 160
     rows or 76800 floats after the first. */
  float* const lower = bands + half.height * width;
  CALL(vekiWTFwdInit_32f_C1R(spec, sum, 2, 1, difference, 2, 1));
  /* Every band is written with the stride of the full plane, so a row of the left band and one of
     the right lie side by side. */
  CALL(vekiWTFwd_32f_C1R(values, stride, bands, stride, lower, stride, bands + half.width, stride, lower + half.width,
                         stride, half, spec, work));
  /* The three edge bands vary around 0. Times 4 and moved to 128 they become visible: 10 turns
     into 168 and -10 into 88. What goes beyond a byte is clipped by setBrightness. The reduced
     picture in the upper left is left alone. */
  for (int32_t y = 0; y < height; ++y)
    for (int32_t x = 0; x < width; ++x)
      if (x >= half.width || y >= half.height) bands[y * width + x] = 128 + 4 * bands[y * width + x];
  setBrightness(result, bands);
  save(result, "wavelet.bmp", "its brightness at half the size, and the edges that are missing there");

  vekiFree(result.pixels);
  free(values);
  free(bands);
  free(spec);
  free(work);
}

/* Shows the picture as if it hung on a wall, seen from the left. */
static void perspective(Image picture) {
  /* Corners are the positions of the outermost pixels, so the last is at the size less 1. */
  const double right = picture.size.width - 1, bottom = picture.size.height - 1;
  const double corners[4][2] = {{0, 0}, {right, 0}, {right, bottom}, {0, bottom}};
  /* In the same order as the corners above: clockwise from the upper left. The left side is 300
     high and the right only 180, which makes the left look nearer. */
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
  /* The size comes from the spec, so the spec must be filled in first. */
  CALL(vekiWarpGetBufferSize(spec, view.size, &workSize));
  uint8_t* const work = malloc(workSize);
  require(work != NULL, "malloc");
  /* Must come before the warp: with vekBorderUnchanged that leaves pixels outside the quadrangle
     as they are, and those are to show the wall. */
  CALL(vekiSet_8u_C3R(wall, view.pixels, view.stride, view.size));
  CALL(vekiWarpPerspectiveLinear_8u_C3R(picture.pixels, picture.stride, view.pixels, view.stride, start, view.size,
                                        spec, work));
  save(view, "perspective.bmp", "the picture on a wall, seen from the left");
  free(work);
  free(spec);
  vekiFree(view.pixels);
}

/* Convolves the picture with a stroke, as if the camera had moved along it. */
static void convolution(Image picture) {
  const Image stroke = newImage(25, 13);
  /* The full result has a pixel wherever picture and stroke overlap at all: 480 + 25 - 1 = 504
     wide and 320 + 13 - 1 = 332 high. */
  const Image shaken = newImage(picture.size.width + 24, picture.size.height + 12);
  const uint8_t black[3] = {0, 0, 0}, white[3] = {255, 255, 255};
  int32_t workSize;
  CALL(vekiSet_8u_C3R(black, stroke.pixels, stroke.stride, stroke.size));
  /* One white pixel per column, one row lower at every second: from (0, 0) to (24, 12), which just
     fits the 13 rows. */
  for (int32_t x = 0; x < 25; ++x) memcpy(at(stroke, x, x / 2), white, 3);
  CALL(vekiConvGetBufferSize(picture.size, stroke.size, vekElement8u, 3, vekShapeFull, &workSize));
  uint8_t* const work = malloc(workSize);
  require(work != NULL, "malloc");
  /* The divisor is the sum of the stroke, 25 pixels of 255 each, so an even area keeps its
     brightness. */
  CALL(vekiConv_8u_C3R(picture.pixels, picture.stride, picture.size, stroke.pixels, stroke.stride, stroke.size,
                       shaken.pixels, shaken.stride, 25 * 255, vekShapeFull, work));
  save(shaken, "shaken.bmp", "the picture, convolved with a stroke");
  free(work);
  vekiFree(stroke.pixels);
  vekiFree(shaken.pixels);
}

/* Blurs the picture, cuts a frame from it, and makes that sharp again step by step, knowing how it was blurred. */
static void deconvolution(Image picture) {
  /* Constants of an enum, since the size of the kernel array below needs them at compile time. The
     edge of 21 is three times the kernel's width. */
  enum { side = 7, steps = 20, edge = 3 * side };
  const VekImageSize mask = {side, side};
  const Image blurred = newImage(picture.size.width, picture.size.height);
  /* A view into the blurred image, not a copy. It stays 20 pixels away from the sides, where the
     blur has mixed in repeated edge pixels. */
  const Image frame = part(blurred, 20, 20, picture.size.width - 40, picture.size.height - 40);
  const Image sharp = newImage(frame.size.width + 2 * edge, frame.size.height + 2 * edge);
  /* The room is larger than the image by the kernel's width less 1: 482 + 6 = 488 and 322 + 6 =
     328. Size query and init function must be given the same. */
  const VekImageSize size = sharp.size, room = {size.width + side - 1, size.height + side - 1};
  const int32_t stride = size.width * 3 * (int32_t)sizeof(float);
  float kernel[side * side * 3];
  int32_t boxSize, specSize;
  CALL(vekiFilterBoxBorderGetBufferSize(picture.size, mask, vekElement8u, 3, &boxSize));
  CALL(vekiDeconvLRGetSize_32f(3, side, room, &specSize));
  uint8_t* const work = malloc(boxSize);
  VekDeconvLrSpec* const spec = malloc(specSize);
  float* const light = malloc((size_t)stride * size.height);
  require(work != NULL && spec != NULL && light != NULL, "malloc");
  CALL(vekiFilterBoxBorder_8u_C3R(picture.pixels, picture.stride, blurred.pixels, blurred.stride, picture.size,
                                  mask, vekBorderReplicate, NULL, work));
  save(blurred, "blurred.bmp", "the picture out of focus");
  /* The same blur as that of the box filter above: 49 equal weights for each channel, which add up
     to 1. The deconvolution can undo only the blur that the kernel describes. */
  for (int i = 0; i < side * side * 3; ++i) kernel[i] = 1.0f / (side * side);
  /* The frame's surroundings are unknown. Its edge pixels stand for them, and are cut off again. */
  CALL(vekiCopyReplicateBorder_8u_C3R(frame.pixels, frame.stride, frame.size, sharp.pixels, sharp.stride, size, edge,
                                      edge));
  /* The steps work on floats, so rounding to bytes happens just once, at the end. */
  CALL(vekiConvert_8u32f_C3R(sharp.pixels, sharp.stride, light, stride, size));
  CALL(vekiDeconvLRInit_32f_C3R(spec, kernel, side, room, 0));
  CALL(vekiDeconvLR_32f_C3R(light, stride, light, stride, size, steps, spec));
  CALL(vekiConvert_32f8u_C3R(light, stride, sharp.pixels, sharp.stride, size, vekRoundNearestEven));
  /* Moving in by the edge on both axes gives back the frame's own pixels, at the frame's size. */
  save(part(sharp, edge, edge, frame.size.width, frame.size.height), "deblurred.bmp",
       "a frame cut from that, sharp again");
  free(work);
  free(spec);
  free(light);
  /* This releases the frame as well, as it is a view of these pixels. */
  vekiFree(blurred.pixels);
  vekiFree(sharp.pixels);
}

/* Looks at the picture through a glass ball. */
static void remapping(Image picture) {
  const VekImageSize size = picture.size;
  const VekImageRect whole = {0, 0, size.width, size.height};
  /* The ball is as high as the picture and stands in its middle. */
  const float radius = size.height / 2.0f;
  const int32_t stride = size.width * (int32_t)sizeof(float);
  const Image view = newImage(size.width, size.height);
  float* const x = malloc((size_t)stride * size.height);
  float* const y = malloc((size_t)stride * size.height);
  require(x != NULL && y != NULL, "malloc");
  for (int row = 0; row < size.height; ++row)
    for (int column = 0; column < size.width; ++column) {
      const float dx = column - size.width / 2.0f, dy = row - radius;
      /* How far from the middle to read, relative to the pixel's own distance. In the middle it is
         0.4, which enlarges 2.5 times. It reaches 1 at the rim, so the ball joins the unchanged
         surroundings without a jump. At dx = 80, dy = 0 the square is 0.25 and the bend 0.55, so
         the pixel shows what lies 44 from the middle. */
      const float square = (dx * dx + dy * dy) / (radius * radius), bend = square < 1 ? 0.4f + 0.6f * square : 1;
      x[row * size.width + column] = size.width / 2.0f + dx * bend;
      y[row * size.width + column] = radius + dy * bend;
    }
  /* The maps hold source positions for each destination pixel. As the bend is at most 1, they do
     not point outside the picture. */
  CALL(vekiRemap_8u_C3R(picture.pixels, size, picture.stride, whole, x, stride, y, stride, view.pixels, view.stride,
                        size, vekInterpLinear));
  save(view, "ball.bmp", "the picture through a glass ball");
  free(x);
  free(y);
  vekiFree(view.pixels);
}

/* A picture is a volume, too: its colours lie along x, its columns along y and its rows along z. */
static void volume(Image picture) {
  const Image view = newImage(picture.size.width / 2, picture.size.height);
  /* The extents along x, y and z: three colours, 480 columns and 320 rows. */
  const VekVolumeSize size = {3, picture.size.width, picture.size.height};
  const VekVolumeBox from = {0, 0, 0, 3, picture.size.width, picture.size.height};
  const VekVolumeBox to = {0, 0, 0, 3, view.size.width, view.size.height};
  int32_t workSize;
  CALL(vekrResizeGetBufSize(from, to, 1, vekInterpLinear, &workSize));
  uint8_t* const work = malloc(workSize);
  require(work != NULL, "malloc");
  /* The first step, 3 bytes, leads from one column of the picture to the next, and its stride
     leads from one row to the next. Only the middle factor is 0.5: along the colours it must be 1,
     or red, green and blue would mix. */
  CALL(vekrResize_8u_C1V(picture.pixels, size, 3, picture.stride, from, view.pixels, 3, view.stride, to, 1, 0.5, 1, 0,
                         0, 0, vekInterpLinear, work));
  save(view, "volume.bmp", "the picture at half its width, resized as a volume");
  free(work);
  vekiFree(view.pixels);
}

int main(void) {
  /* Drawn once and only read from here on. Each function below makes its own results and releases
     them, so their calls can be reordered or left out. */
  const Image picture = draw();
  printf("%s at work on a picture:\n", vekiGetLibVersion()->libraryName);
  save(picture, "picture.bmp", "the picture, as this program drew it");
  arithmetic(picture);
  borders(picture);
  mirrors(picture);
  transposition(picture);
  thresholds(picture);
  equalisation(picture);
  filters(picture);
  withoutNoise(picture);
  relief(picture);
  edges(picture);
  resizes(picture);
  spectrum(picture);
  wavelet(picture);
  convolution(picture);
  deconvolution(picture);
  perspective(picture);
  remapping(picture);
  volume(picture);
  vekiFree(picture.pixels);
  return 0;
}
