// What clearing a disc of the fog of war costs: each variant of the kernels beside a plain loop.

#include "Kernels/KRFogOfWarKernels.h"

#include <benchmark/benchmark.h>
#include <cmath>

namespace
{
	// The image is 512 pixels square with the disc in its middle. The outer radius of 300 reaches
	// past the edges on purpose of the numbers: 256 - 300 is -44, so the fading case also has to
	// clip.
	constexpr int32 Size = 512;
	constexpr float Radius = 200.f, OuterRadius = 300.f, Strength = 200.f, Center = 256.f;

	// Takes the same parameters as the kernels so that one pointer type fits both; those it does
	// not need are left unnamed.
	void PlainFading(uint8* Data, int32 Start, int32 End, float UpperRange, int32 TextureSize, int32, int32 BoxWidth, int32, int32 BoxMinX, int32 BoxMinY,
		float CenterX, float CenterY, float, float InnerRadius, float Outer, uint8)
	{
		for (int32 Index = Start; Index < End; ++Index)
		{
			// The index counts the pixels of the box row by row. With a width of 600 and a corner
			// at -44, index 30050 is column 50 of row 50, so the pixel (6, 6).
			const int32 X = BoxMinX + Index % BoxWidth, Y = BoxMinY + Index / BoxWidth;
			if (X >= 0 && X < TextureSize && Y >= 0 && Y < TextureSize)
			{
				const float DeltaX = float(X) - CenterX, DeltaY = float(Y) - CenterY;
				const float Distance = std::sqrt(DeltaX * DeltaX + DeltaY * DeltaY);
				const float Fade = FMath::Clamp((Distance - InnerRadius) / (Outer - InnerRadius), 0.f, 1.f);
				// Full strength inside the inner radius, then a linear fall. At distance 250 the
				// fade is 0.5 and 200 - 127.5 leaves 72.5, stored as 72; from about 278 on it is
				// 0.
				const float Value = Distance < InnerRadius ? UpperRange : FMath::Clamp(UpperRange - 255.f * Fade, 0.f, 255.f);
				uint8& Red = Data[(Y * TextureSize + X) * 4 + 2];
				// Keeping the larger value means that a fainter disc never darkens what is already
				// cleared.
				Red = FMath::Max(Red, uint8(Value));
			}
		}
	}

	// Writes one value up to a sharp edge. The comparison is strict, so a pixel at exactly the
	// radius stays as it was.
	void PlainHard(uint8* Data, int32 Start, int32 End, float, int32 TextureSize, int32, int32 BoxWidth, int32, int32 BoxMinX, int32 BoxMinY, float CenterX,
		float CenterY, float RadiusSquared, uint8 MaxValue)
	{
		for (int32 Index = Start; Index < End; ++Index)
		{
			const int32 X = BoxMinX + Index % BoxWidth, Y = BoxMinY + Index / BoxWidth;
			const float DeltaX = float(X) - CenterX, DeltaY = float(Y) - CenterY;
			if (X >= 0 && X < TextureSize && Y >= 0 && Y < TextureSize && DeltaX * DeltaX + DeltaY * DeltaY < RadiusSquared)
			{
				uint8& Red = Data[(Y * TextureSize + X) * 4 + 2];
				Red = FMath::Max(Red, MaxValue);
			}
		}
	}

	template<class ClearType> void Run(benchmark::State& State, int32 Level, ClearType Clear)
	{
		// Checked before the first call, because an instruction that the processor lacks would end
		// the whole program and not just this case.
		if (GetInstructionSetLevel() < Level)
		{
			State.SkipWithError("This processor lacks the instructions.");
			return;
		}
		TArray<uint8> Image;
		// Zeroed once and not between iterations, so from the second one on the plain loops find
		// their values already in place.
		Image.SetNumZeroed(Size * Size * 4);
		for (auto _ : State)
		{
			Clear(Image.GetData());
			benchmark::ClobberMemory();
		}
	}

	void Fading(benchmark::State& State, decltype(&ComputeFOVGradiant) Kernel, int32 Level)
	{
		// The box runs from -44 over 600 pixels each way, 360,000 in all.
		constexpr int32 Min = int32(Center - OuterRadius), Width = int32(2 * OuterRadius);
		Run(State, Level,
			[Kernel](uint8* Image)
			{
				Kernel(Image, 0, Width * Width, Strength, Size, Size * Size, Width, Width, Min, Min, Center, Center, Radius * Radius, Radius, OuterRadius, 255);
			});
	}

	void Hard(benchmark::State& State, decltype(&ComputeFOVNoGradiant) Kernel, int32 Level)
	{
		// Here the box starts at 56 and is 400 wide, so it lies wholly inside the image.
		constexpr int32 Min = int32(Center - Radius), Width = int32(2 * Radius);
		Run(State, Level, [Kernel](uint8* Image)
			{ Kernel(Image, 0, Width * Width, Strength, Size, Size * Size, Width, Width, Min, Min, Center, Center, Radius * Radius, 255); });
	}

// Registers the plain loop and four variants of a kernel, whose names are made by adding the
// suffix. The last number is the lowest instruction set level at which Run lets the variant start;
// the plain loop asks for 0.
#define BENCHMARK_DISC(Disc, Kernel, Plain) \
	BENCHMARK_CAPTURE(Disc, PlainLoop, &Plain, 0)->Unit(benchmark::kMicrosecond); \
	BENCHMARK_CAPTURE(Disc, Sse4, &Kernel##_sse4, 1)->Unit(benchmark::kMicrosecond); \
	BENCHMARK_CAPTURE(Disc, Avx, &Kernel##_avx, 2)->Unit(benchmark::kMicrosecond); \
	BENCHMARK_CAPTURE(Disc, Avx2, &Kernel##_avx2, 3)->Unit(benchmark::kMicrosecond); \
	BENCHMARK_CAPTURE(Disc, Avx512, &Kernel##_avx512skx, 5)->Unit(benchmark::kMicrosecond)

	BENCHMARK_DISC(Fading, ComputeFOVGradiant, PlainFading);
	BENCHMARK_DISC(Hard, ComputeFOVNoGradiant, PlainHard);
}
