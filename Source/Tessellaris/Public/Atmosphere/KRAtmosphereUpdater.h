#pragma once

#include "CoreMinimal.h"
#include "Misc/CoreDelegates.h"
#include "UObject/Object.h"
#include "KRAtmosphereUpdater.generated.h"

class AKRAtmosphereVolume;
class AKRWorldSettings;
class IConsoleVariable;
struct FExponentialFogSettings;
struct FSkyAtmosphereSettings;
struct FSkySphereSettings;

/** The share of one volume in the atmosphere. */
USTRUCT()
struct FAtmosphereVolumeBlend
{
	GENERATED_BODY()

	UPROPERTY()
	TWeakObjectPtr<AKRAtmosphereVolume> Volume;

	/** From 0 to 1. */
	float Weight = 0.f;
};

/**
 * Gives every world its fog, its air, and the light of sun and moon.
 *
 * It starts from the defaults of the level at the current hour. Where a world has a local player, it blends in the biomes of the atmosphere volumes
 * around his view point.
 */
UCLASS()
class TESSELLARIS_API UKRAtmosphereUpdater : public UObject
{
	GENERATED_BODY()

public:
	UKRAtmosphereUpdater();

	/** Runs once per frame, after the worlds have ticked. */
	void Tick( float dt );
	void FinishDestroy() override;

	/** The only updater of the process, created by the engine object. */
	static UKRAtmosphereUpdater* AtmosphereUpdaterStatic;

	// These move each value of A towards that of B, by a share from 0 to 1, where the flag of B is set. They change no flag.
	void InterpolateFogSettings( FExponentialFogSettings& A, const FExponentialFogSettings& B, float Alpha ) const;
	void InterpolateSkySphereSettings( FSkySphereSettings& A, const FSkySphereSettings& B, float Alpha ) const;
	void InterpolateAtmosphereSettings( FSkyAtmosphereSettings& A, const FSkyAtmosphereSettings& B, float Alpha ) const;

	/** Returns the volumes of the last blend, lowest priority first. */
	const TArray<FAtmosphereVolumeBlend>& GetEffectiveAtmosphereVolumes() const { return mBlendingVolumes; }

	/** The factor, from 0 to 1, on the intensities of sun and moon. It is set through AKRSkySphere. */
	float mDirectionalLightIntensityMultiplierOverride = 1.f;

private:
	using FVolumeBlends = TArray<FAtmosphereVolumeBlend, TInlineAllocator<5>>;

	static bool ShouldUpdateWorld( const UWorld* world );
	void UpdateWorld( UWorld* world );

	/** Returns the volumes that reach the view point, each with the weight that follows from its distance. */
	static FVolumeBlends GatherVolumes( const AKRWorldSettings& settings, const FVector& viewPoint );
	/** Cuts the weights so that they add up to 1 at most. Higher priorities take their share first, and equal ones share what is left. */
	static void LimitWeights( FVolumeBlends& volumes );

	// These give all values to the actors of the level, whether their flags are set or not.
	void ApplyFogSettings( const FExponentialFogSettings& settings, const UWorld* world ) const;
	void ApplySkyAtmosphereSettings( const FSkyAtmosphereSettings& settings, const UWorld* world ) const;

	/** Follows the console variable Atmosphere.DebugVolumes. */
	void AtmosphereDebuggingChanged( IConsoleVariable* variable );
	void AddDebugMessages( FSeverityMessageMap& out_messages ) const;

	UPROPERTY()
	TArray<FAtmosphereVolumeBlend> mBlendingVolumes;

	bool mDebugVolumesEnabled = false;
	FDelegateHandle mOnScreenMessageHandle;
};
