/*
 * Runs each variant of the proximity, conveyor and fog kernels against a plain calculation of the
 * same result. A table of function pointers per variant feeds the parameterised tests, and a
 * variant above the processor's level is skipped. The arrays handed to the kernels end at a
 * protected page, so a kernel that handles its last few items with a full-width access crashes
 * instead of passing. A separate test feeds made-up processor flags to the choice of level, which
 * needs no particular hardware.
 */
#include "Kernels/KRConveyorKernels.h"
#include "Kernels/KRFogOfWarKernels.h"
#include "Kernels/KRProximityKernels.h"
#include "Math/InterpCurve.h"
#include "Math/RandomStream.h"
#include "SeedOf.h"

#include <cmath>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

namespace
{
	/** An array that ends where mapped memory ends, so that a read or write beyond it is a crash. */
	template<class T> class TGuardedArray
	{
	public:
		// Data is counted back from the end of the first page, so 19 floats start 76 bytes before
		// the protected one. No constructor runs: the elements start as the zero bytes of fresh
		// anonymous memory. An access shortly before element 0 mostly lands in the same page and
		// goes unnoticed.
		explicit TGuardedArray(int32 Num)
			: PageSize(sysconf(_SC_PAGESIZE))
			, Memory((uint8*)mmap(nullptr, 2 * PageSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0))
			, Data((T*)(Memory + PageSize) - Num)
		{
			check(Num * sizeof(T) <= PageSize);
			mprotect(Memory + PageSize, PageSize, PROT_NONE);
		}
		// A copy would unmap the same two pages a second time.
		TGuardedArray(const TGuardedArray&) = delete;
		~TGuardedArray() { munmap(Memory, 2 * PageSize); }
		operator T*() const { return Data; }

	private:
		// Members are initialised in this order, each from those above it, so they must not be
		// rearranged.
		size_t PageSize;
		uint8* Memory;
		T* Data;
	};

	struct FKernelSet
	{
		const char* Name;
		int32 Level;
		decltype(&ComputeIsNearBase) Weigh;
		decltype(&ComputeIsNearBaseNoWeight) Count;
		decltype(&CalculuatePrepData) Prepare;
		decltype(&ComputeTransforms) Transform;
		decltype(&ComputeFOVGradiant) ClearFading;
		decltype(&ComputeFOVNoGradiant) ClearHard;
	};
	void PrintTo(const FKernelSet& Set, std::ostream* Out) { *Out << Set.Name; }

// An empty suffix picks the plain kernels and the name Variant; _avx2 picks ComputeIsNearBase_avx2
// and its fellows and the name Variant_avx2.
#define KERNEL_SET(Suffix, Level) \
	FKernelSet \
	{ \
		"Variant" #Suffix, Level, &ComputeIsNearBase##Suffix, &ComputeIsNearBaseNoWeight##Suffix, &CalculuatePrepData##Suffix, &ComputeTransforms##Suffix, \
			&ComputeFOVGradiant##Suffix, &ComputeFOVNoGradiant##Suffix \
	}

	class Kernels : public testing::TestWithParam<FKernelSet>
	{
	protected:
		void SetUp() override
		{
			// A variant above the processor's level would end the whole process on an illegal
			// instruction.
			if (GetInstructionSetLevel() < GetParam().Level)
			{
				GTEST_SKIP() << "This processor lacks the instructions.";
			}
		}

		FVector3f RandomVector(float Size) { return FVector3f(Random.FRandRange(-Size, Size), Random.FRandRange(-Size, Size), Random.FRandRange(-Size, Size)); }

		FRandomStream Random{ SeedOf(7) };
	};
	INSTANTIATE_TEST_SUITE_P(All, Kernels,
		testing::Values(KERNEL_SET(, 1), KERNEL_SET(_sse4, 1), KERNEL_SET(_avx, 2), KERNEL_SET(_avx2, 3), KERNEL_SET(_avx512skx, 5)),
		testing::PrintToStringParamName());
}

TEST(InstructionSet, FlagsDecideTheLevel)
{
	constexpr uint32 Fma = 1u << 12, Sse41 = 1u << 19, OsSave = 1u << 27, Avx = 1u << 28, F16c = 1u << 29, Rand = 1u << 30, Sse2 = 1u << 26;
	constexpr uint32 Ecx = Fma | Sse41 | OsSave | Avx | F16c | Rand;
	constexpr uint32 Avx2 = 1u << 5, Avx512 = Avx2 | 1u << 16 | 1u << 28, Skylake = Avx512 | 1u << 17 | 1u << 30 | 1u << 31, Basic = Avx512 | 3u << 26;
	// The second number of a pair is the highest level whose needs are all met, so one lost flag
	// can cost several levels: without Fma the first row falls from 5 to 2, although its AVX-512
	// bits are still set. Without OsSave it falls to 1.
	const std::pair<FKRProcessorFlags, int32> Cases[] = {
		{ { Ecx, Sse2, Skylake, 0xE6 }, 5 },
		{ { Ecx, Sse2, Basic, 0xE6 }, 4 },
		{ { Ecx, Sse2, Skylake & ~(1u << 31), 0xE6 }, 3 },
		{ { Ecx, Sse2, Skylake, 0x66 }, 3 },
		{ { Ecx & ~Fma, Sse2, Skylake, 0xE6 }, 2 },
		{ { Ecx & ~Fma, Sse2, Avx2, 0x6 }, 2 },
		{ { Ecx & ~F16c, Sse2, Avx2, 0x6 }, 2 },
		{ { Ecx & ~Rand, Sse2, Avx2, 0x6 }, 2 },
		{ { Ecx, Sse2, 0, 0x6 }, 2 },
		{ { Ecx, Sse2, Avx2, 0x2 }, 1 },
		{ { Ecx & ~OsSave, Sse2, Skylake, 0xE6 }, 1 },
		{ { 0, Sse2, 0, 0 }, 0 },
		{ { 0, 0, 0, 0 }, -1 },
	};
	for (const auto& Case : Cases)
	{
		EXPECT_EQ(GetInstructionSetLevelForFlags(Case.first), Case.second) << "case " << &Case - Cases;
	}
}

TEST_P(Kernels, ProximityAgreesWithAPlainLoop)
{
	const FVector3f Location(10.f, -20.f, 5.f);
	// Counts from 0 to 27 leave each possible remainder for groups of 4, 8 and 16 items.
	for (int32 Num = 0; Num <= 27; ++Num)
	{
		TGuardedArray<FProximityEntry> Entries(Num);
		for (int32 Index = 0; Index < Num; ++Index)
		{
			// Weights are multiples of 0.25 from -1 to 3, whose sums are exact in a float. A
			// kernel may therefore add in another order and still be compared with EXPECT_EQ.
			Entries[Index] = { RandomVector(120.f), Random.RandRange(-4, 12) * 0.25f };
		}
		// With one or two items, Num - 1 and Num / 2 would be the same entry.
		if (Num > 2)
		{
			Entries[Num - 1].Position = Location + FVector3f(100.f, 0.f, 0.f); // Exactly on the radius.
			// Ordered comparisons with NaN are false, so this entry must not be counted.
			Entries[Num / 2].Position.Y = NAN;
		}

		for (const int32 Start : { 0, 3, Num, Num + 2 })
		{
			// The results start at -1, so a kernel must store 0 for an empty range, such as a
			// start of Num + 2, and must overwrite rather than add.
			float ExpectedWeight = 0.f, Weight = -1.f;
			int32 ExpectedCount = 0, Count = -1;
			for (int32 Index = Start; Index < Num; ++Index)
			{
				if ((Entries[Index].Position - Location).SizeSquared() < 10000.f)
				{
					ExpectedWeight += Entries[Index].Weight;
					++ExpectedCount;
				}
			}
			GetParam().Weigh(Location, 10000.f, Entries, Start, Num, Weight);
			GetParam().Count(Location, 10000.f, Entries, Start, Num, Count);
			EXPECT_EQ(Weight, ExpectedWeight) << Start << " to " << Num;
			EXPECT_EQ(Count, ExpectedCount) << Start << " to " << Num;
		}
	}
}

TEST_P(Kernels, PrepDataFindsEachItemsSegment)
{
	// Position point i lies at X = i, and its tangents tell the point and the side.
	TGuardedArray<FInterpCurvePoint<FVector>> Positions(4);
	for (int32 Index = 0; Index < 4; ++Index)
	{
		// The arrive tangent carries the index in Y, the leave tangent in Z. For segment 0 to 1,
		// T0 must be (5, 6, 20) and T1 (3, 11, 4).
		Positions[Index] = { (float)Index, FVector(Index, 1, 2), FVector(3, 10 + Index, 4), FVector(5, 6, 20 + Index), CIM_CurveUser };
	}
	TGuardedArray<FInterpCurvePoint<float>> Reparam(6), OnePoint(1);
	const FInterpCurvePoint<float> Points[] = { { 0.f, -0.25f }, { 100.f, 0.75f }, { 100.f, 1.f }, { 200.f, 2.f }, { 400.f, 2.5f }, { 500.f, 3.f } };
	std::copy_n(Points, 6, &Reparam[0]);
	OnePoint[0] = { 50.f, 1.5f };

	// Points turns a distance into a curve position, whose whole part names the segment and whose
	// fraction is Alpha. Distance 300 lies halfway from 200 to 400, so 2 and 2.5 give 2.25:
	// segment 2 to 3, Alpha 0.25. At 100 the later of the two points wins. Before the table, -0.25
	// keeps segment 0 to 1 but has the fraction 0.75. A lone table point applies even to a NaN
	// distance.
	const struct
	{
		FPrepEntry Entry;
		int32 Start, End;
		float Alpha;
	} Cases[] = {
		{ { -10.f, Reparam, Positions, 6, 4 }, 0, 1, 0.75f },
		{ { 50.f, Reparam, Positions, 6, 4 }, 0, 1, 0.25f },
		{ { 100.f, Reparam, Positions, 6, 4 }, 1, 2, 0.f },
		{ { 150.f, Reparam, Positions, 6, 4 }, 1, 2, 0.5f },
		{ { 300.f, Reparam, Positions, 6, 4 }, 2, 3, 0.25f },
		{ { 450.f, Reparam, Positions, 6, 4 }, 2, 3, 0.75f },
		{ { 500.f, Reparam, Positions, 6, 4 }, 3, 3, 0.f },
		{ { 900.f, Reparam, Positions, 6, 4 }, 3, 3, 0.f },
		{ { NAN, Reparam, Positions, 6, 4 }, 0, 1, NAN },
		{ { NAN, OnePoint, Positions, 1, 4 }, 1, 2, 0.5f },
		{ { 150.f, Reparam, Positions + 3, 6, 1 }, 3, 3, 0.5f },
	};
	constexpr int32 NumCases = std::size(Cases);

	for (int32 Num = 0; Num <= 19; ++Num)
	{
		TGuardedArray<FPrepEntry> Entries(Num);
		TGuardedArray<FVector3f> P0(Num), T0(Num), P1(Num), T1(Num);
		TGuardedArray<float> Alphas(Num);
		for (int32 Index = 0; Index < Num; ++Index)
		{
			// Shifting by Num puts a case at different places in the batch: with 19 items, case 8
			// comes first.
			Entries[Index] = Cases[(Index + Num) % NumCases].Entry;
		}
		GetParam().Prepare(Entries, P0, T0, P1, T1, Alphas, Num);

		for (int32 Index = 0; Index < Num; ++Index)
		{
			const auto& Case = Cases[(Index + Num) % NumCases];
			SCOPED_TRACE(testing::Message() << "case " << &Case - Cases << " in a batch of " << Num);
			EXPECT_TRUE(P0[Index] == FVector3f(Case.Start, 1, 2) && T0[Index] == FVector3f(5, 6, 20 + Case.Start));
			EXPECT_TRUE(P1[Index] == FVector3f(Case.End, 1, 2) && T1[Index] == FVector3f(3, 10 + Case.End, 4));
			EXPECT_TRUE(Alphas[Index] == Case.Alpha || (std::isnan(Alphas[Index]) && std::isnan(Case.Alpha))) << Alphas[Index];
		}
	}
}

TEST_P(Kernels, TransformsAgreeWithThePlainCurve)
{
	for (int32 Num = 0; Num <= 19; ++Num)
	{
		TGuardedArray<FVector3f> P0(Num), T0(Num), P1(Num), T1(Num);
		TGuardedArray<FTransform3f> Transforms(Num);
		TGuardedArray<float> Alphas(Num);
		TGuardedArray<FMatrix> Matrices(Num);
		for (int32 Index = 0; Index < Num; ++Index)
		{
			for (FVector3f* Vector : { &P0[Index], &T0[Index], &P1[Index], &T1[Index] })
			{
				// The second item rises straight up and the third does not move: their axes cannot all be normalised.
				*Vector = Index == 1 ? FVector3f(0.f, 0.f, 5.f) : Index == 2 ? FVector3f(0.f) : RandomVector(100.f);
			}
			Transforms[Index] = FTransform3f(FQuat4f(RandomVector(1.f).GetSafeNormal(), Random.FRand() * 3.f), RandomVector(100.f), RandomVector(2.f));
			// Values outside 0 to 1 check that the kernel runs on past the end points instead of
			// clamping.
			Alphas[Index] = Random.FRandRange(-0.2f, 1.2f);
		}
		GetParam().Transform(Matrices, P0, T0, P1, T1, Transforms, Alphas, Num);

		for (int32 Index = 0; Index < Num; ++Index)
		{
			const FVector3f Derivative = FMath::CubicInterpDerivative(P0[Index], T0[Index], P1[Index], T1[Index], Alphas[Index]);
			const FVector3f Forward = Derivative.GetSafeNormal();
			// For a vertical Forward this cross product is zero and GetSafeNormal returns zero, so
			// the second and third rows are expected to be zero.
			const FVector3f Right = (FVector3f(0.f, 0.f, 1.f) ^ Forward).GetSafeNormal();
			// The transform acts on the position alone; the three axes stay in the space of the
			// curve.
			const FVector3f Origin = Transforms[Index].TransformPosition(FMath::CubicInterp(P0[Index], T0[Index], P1[Index], T1[Index], Alphas[Index]));
			const FVector3f Rows[] = { Forward, Right, Forward ^ Right, Origin };
			// Where the curve turns back, rounding moves the direction of the little that is left of its derivative. The kernel does not normalise a tiny one.
			const double AlongGround = FVector2D(Derivative.X, Derivative.Y).Size();
			// The tolerance grows as the horizontal part shrinks: a length of 0.1 allows 0.005,
			// while from 25 upwards the floor of 0.00002 holds.
			const double AxisError = Derivative.SizeSquared() < 1e-8f ? 1e-4 : AlongGround > 0.0 ? FMath::Max(2e-5, 5e-4 / AlongGround) : 2e-5;
			for (int32 Cell = 0; Cell < 16; ++Cell)
			{
				const int32 Row = Cell / 4, Column = Cell % 4;
				EXPECT_NEAR(Matrices[Index].M[Row][Column], Column < 3 ? Rows[Row][Column] : Row == 3, Row < 3 ? AxisError : 1e-3) << Index << " of " << Num;
			}
		}
	}
}

TEST_P(Kernels, DiscsOfTheFogAgreeWithAPlainLoopAndStayInTheirPartOfTheBox)
{
	constexpr int32 Size = 32, NumBytes = Size * Size * 4;
	TGuardedArray<uint8> Image(NumBytes);
	for (int32 Round = 0; Round < 2000; ++Round)
	{
		uint8 Before[NumBytes];
		for (int32 Byte = 0; Byte < NumBytes; ++Byte)
		{
			Before[Byte] = Image[Byte] = uint8(Random.RandRange(0, 255) * (Byte % 3 == 0));
		}
		// Every few rounds, the centre lies on a pixel and the radius is whole, so that pixels lie exactly on the edge.
		const bool bIsWhole = Round % 4 == 0;
		const auto Pick = [&](float Min, float Max) { return bIsWhole ? FMath::RoundToFloat(Random.FRandRange(Min, Max)) : Random.FRandRange(Min, Max); };
		const float X = Pick(-20.f, 52.f), Y = Pick(-20.f, 52.f), Radius = Pick(1.f, 30.f);
		const float Outer = Round % 5 == 0 ? Radius : Radius * Random.FRandRange(1.f, 2.f);
		const float Strength = Random.FRandRange(0.f, 255.f);
		const bool bFades = Round % 2 == 1;
		// The box leaves out its far side: X = 10 and Outer = 3 give MinX 7 and Width 6, so pixel
		// 13 is outside. It may also reach beyond the image or miss it.
		const int32 MinX = FMath::FloorToInt(X - Outer), MinY = FMath::FloorToInt(Y - Outer);
		const int32 Width = FMath::CeilToInt(X + Outer) - MinX, Height = FMath::CeilToInt(Y + Outer) - MinY;
		// The two are drawn independently; when Start is not below End, the image must not change.
		const int32 Start = Random.RandRange(0, Width * Height), End = Random.RandRange(0, Width * Height);
		if (bFades)
		{
			GetParam().ClearFading(Image, Start, End, Strength, Size, Size * Size, Width, Height, MinX, MinY, X, Y, Radius * Radius, Radius, Outer, 255);
		}
		else
		{
			GetParam().ClearHard(Image, Start, End, Strength, Size, Size * Size, Width, Height, MinX, MinY, X, Y, Radius * Radius, 255);
		}

		for (int32 Byte = 0; Byte < NumBytes; ++Byte)
		{
			const int32 PixelX = Byte / 4 % Size, PixelY = Byte / 4 / Size;
			const int32 Index = (PixelY - MinY) * Width + PixelX - MinX;
			// Without this test, a pixel just right of the box would take the index of one in the
			// next row.
			const bool bIsInBox = PixelX >= MinX && PixelX < MinX + Width && PixelY >= MinY && PixelY < MinY + Height;
			int32 Expected = Before[Byte];
			const double Distance = std::hypot(double(PixelX) - X, double(PixelY) - Y);
			if (Byte % 4 == 2 && bIsInBox && Index >= Start && Index < End)
			{
				const double Fade = Outer > Radius ? FMath::Clamp((Distance - Radius) / (Outer - Radius), 0.0, 1.0) : Distance > Radius;
				// With Strength 100, Radius 10 and Outer 20, a distance of 12 has Fade 0.2 and
				// gives 100 - 51 = 49. A pixel that is already higher keeps its value.
				const double Value = Distance < Radius ? (bFades ? Strength : 255.0) : bFades ? Strength - 255.0 * Fade : 0.0;
				Expected = FMath::Max(Expected, int32(FMath::Max(Value, 0.0)));
			}
			// The variants round differently, which shows on the edge of a disc and where a value is nearly whole.
			const bool bIsOnEdge = !bIsWhole && FMath::Abs(Distance - Radius) < 1e-4;
			// Fading discs may differ by one shade, hard ones not at all.
			if (!bIsOnEdge && FMath::Abs(Expected - Image[Byte]) > int32(bFades))
			{
				FAIL() << "Round " << Round << ", pixel " << PixelX << " " << PixelY << ": " << int32(Image[Byte]) << " instead of " << Expected;
			}
		}
	}
}
