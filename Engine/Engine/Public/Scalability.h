#pragma once

#include "CoreMinimal.h"

/** Groups of console variables that are set together, one section of the scalability configuration for each level. */
namespace Scalability
{
	/** The levels of the engine's own groups, and what the last benchmark has measured. */
	struct ENGINE_API FQualityLevels
	{
		float ResolutionQuality = 100.f;
		int32 ViewDistanceQuality = 3;
		int32 AntiAliasingQuality = 3;
		int32 ShadowQuality = 3;
		int32 GlobalIlluminationQuality = 3;
		int32 ReflectionQuality = 3;
		int32 PostProcessQuality = 3;
		int32 TextureQuality = 3;
		int32 EffectsQuality = 3;
		int32 FoliageQuality = 3;
		int32 ShadingQuality = 3;

		/** The scores; -1 before a benchmark has run. */
		float CPUBenchmarkResults = -1.f;
		float GPUBenchmarkResults = -1.f;
		TArray<float> CPUBenchmarkSteps;
		TArray<float> GPUBenchmarkSteps;

		/** Puts the levels back to their defaults. Keeps the scores. */
		void SetDefaults();
	};

	/** Reads and writes the console variables of the groups, such as "sg.ShadowQuality". */
	ENGINE_API FQualityLevels GetQualityLevels();
	ENGINE_API void SetQualityLevels(const FQualityLevels& QualityLevels);

	/** Returns the result that SetBenchmarkResult has given, because there is no hardware to measure. */
	ENGINE_API FQualityLevels BenchmarkQualityLevels(uint32 WorkScale = 10, float CPUMultiplier = 1.f, float GPUMultiplier = 1.f);
	ENGINE_API void SetBenchmarkResult(const FQualityLevels& QualityLevels);

	/** Returns the name of a level's section, as in "Group@Level". The highest level is called "Cine". */
	ENGINE_API FString GetScalabilitySectionString(const TCHAR* InGroupName, int32 InQualityLevel, int32 InNumLevels);
}
