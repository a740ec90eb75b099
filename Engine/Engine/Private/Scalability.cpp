/*
 * Keeps the quality levels in console variables and copies them to and from FQualityLevels. A
 * table pairs the variable of a group with the struct field for its level, so reading and writing
 * run over the same list. The resolution stands apart from the table because it is a float
 * percentage and not a level. The benchmark functions measure nothing: one stores a result and the
 * other hands back a copy of it.
 */
#include "Scalability.h"

#include "HAL/IConsoleManager.h"

// Nothing is rendered here, so the groups only keep their levels and do not apply their sections.
static TAutoConsoleVariable<float> CVarResolutionQuality(TEXT("sg.ResolutionQuality"), 100.f, TEXT("The render resolution in percent."), ECVF_ScalabilityGroup);

namespace
{
	/** The console variable of a group, and the field that holds its level. */
	struct FQualityGroup
	{
		TAutoConsoleVariable<int32> Variable;
		// A pointer to member: it names a field without an object, so one table entry serves any
		// FQualityLevels instance.
		int32 Scalability::FQualityLevels::* Level;

		FQualityGroup(const TCHAR* Name, int32 Scalability::FQualityLevels::* InLevel)
			: Variable(Name, 3, TEXT("The quality level of a scalability group: 0 low to 4 cinematic."), ECVF_ScalabilityGroup)
			, Level(InLevel)
		{}
	};

	// A new group needs its field in FQualityLevels and one entry here; the getter and the setter
	// then cover it without a change.
	FQualityGroup QualityGroups[] = {
		{ TEXT("sg.ViewDistanceQuality"), &Scalability::FQualityLevels::ViewDistanceQuality },
		{ TEXT("sg.AntiAliasingQuality"), &Scalability::FQualityLevels::AntiAliasingQuality },
		{ TEXT("sg.ShadowQuality"), &Scalability::FQualityLevels::ShadowQuality },
		{ TEXT("sg.GlobalIlluminationQuality"), &Scalability::FQualityLevels::GlobalIlluminationQuality },
		{ TEXT("sg.ReflectionQuality"), &Scalability::FQualityLevels::ReflectionQuality },
		{ TEXT("sg.PostProcessQuality"), &Scalability::FQualityLevels::PostProcessQuality },
		{ TEXT("sg.TextureQuality"), &Scalability::FQualityLevels::TextureQuality },
		{ TEXT("sg.EffectsQuality"), &Scalability::FQualityLevels::EffectsQuality },
		{ TEXT("sg.FoliageQuality"), &Scalability::FQualityLevels::FoliageQuality },
		{ TEXT("sg.ShadingQuality"), &Scalability::FQualityLevels::ShadingQuality },
	};

	Scalability::FQualityLevels BenchmarkResult;
}

void Scalability::FQualityLevels::SetDefaults()
{
	// The measured results are carried over, so a reset of the levels does not discard a benchmark
	// that has already run.
	FQualityLevels Defaults;
	Defaults.CPUBenchmarkResults = CPUBenchmarkResults;
	Defaults.GPUBenchmarkResults = GPUBenchmarkResults;
	Defaults.CPUBenchmarkSteps = CPUBenchmarkSteps;
	Defaults.GPUBenchmarkSteps = GPUBenchmarkSteps;
	*this = Defaults;
}

Scalability::FQualityLevels Scalability::GetQualityLevels()
{
	FQualityLevels Levels;
	Levels.ResolutionQuality = CVarResolutionQuality.GetValueOnGameThread();
	for (const FQualityGroup& Group : QualityGroups)
	{
		// Group.Level is evaluated first and then applied to Levels, so no parentheses are needed.
		Levels.*Group.Level = Group.Variable.GetValueOnGameThread();
	}
	return Levels;
}

void Scalability::SetQualityLevels(const FQualityLevels& QualityLevels)
{
	// The write takes the priority of the last one. A fixed lower priority would be refused if the
	// variable had been set from a stronger source, such as the console.
	CVarResolutionQuality->SetWithCurrentPriority(QualityLevels.ResolutionQuality);
	for (FQualityGroup& Group : QualityGroups)
	{
		Group.Variable->SetWithCurrentPriority(QualityLevels.*Group.Level);
	}
}

Scalability::FQualityLevels Scalability::BenchmarkQualityLevels(uint32 WorkScale, float CPUMultiplier, float GPUMultiplier) { return BenchmarkResult; }

void Scalability::SetBenchmarkResult(const FQualityLevels& QualityLevels) { BenchmarkResult = QualityLevels; }

FString Scalability::GetScalabilitySectionString(const TCHAR* InGroupName, int32 InQualityLevel, int32 InNumLevels)
{
	// The highest level has a named section: with 5 levels, ShadowQuality at 4 gives
	// ShadowQuality@Cine and at 3 gives ShadowQuality@3. The test for a positive count keeps level
	// -1 of 0 levels from matching.
	return InNumLevels > 0 && InQualityLevel == InNumLevels - 1 ? FString::Printf(TEXT("%s@Cine"), InGroupName)
																: FString::Printf(TEXT("%s@%d"), InGroupName, InQualityLevel);
}
