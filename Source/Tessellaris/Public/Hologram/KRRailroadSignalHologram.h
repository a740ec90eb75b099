#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRRailroadSignalHologram.generated.h"

class AKRBuildableRailroadSignal;
class AKRBuildableRailroadTrack;
class UKRRailroadTrackConnectionComponent;

/**
 * The preview of a railroad signal.
 *
 * Near the end of a track it stands at that end. Anywhere else it cuts the track in two, and scrolling turns it around. Aimed at a signal of another
 * class, it replaces that. While a player holds it, his machine shows the signal blocks around him.
 */
UCLASS()
class TESSELLARIS_API AKRRailroadSignalHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// AKRHologram
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	void PreHologramPlacement( const FHitResult& hitResult ) override;
	bool TryUpgrade( const FHitResult& hitResult ) override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void ScrollRotate( int32 delta, int32 step ) override;
	AActor* GetUpgradedActor() const override;
	bool CanNudgeHologram() const override { return false; }
	/** Finds the offset and the facing again from the place that the message gives. */
	void PostConstructMessageDeserialization() override;

protected:
	// AKRHologram
	/** The clearance and the floor do not matter to a signal. */
	void CheckValidPlacement() override;
	bool TakeUpgradeTargetFromMessage( AActor* target ) override;

	// AKRBuildableHologram
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

private:
	bool CanUpgrade( const AActor* actor ) const;
	void BeginUpgrade( AKRBuildableRailroadSignal& signal );
	void SnapToConnection( UKRRailroadTrackConnectionComponent& connection );
	/** Stands the signal in the middle of a track. Too near to an end is refused, but for the tolerance. */
	void SnapToTrack( AKRBuildableRailroadTrack& track, float offset, float tolerance );

	/** The end of a track that the signal guards. */
	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<UKRRailroadTrackConnectionComponent> mSnappedConnection;

	/** The track that the signal cuts. */
	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<AKRBuildableRailroadTrack> mSnappedRailroadTrack;

	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<AKRBuildableRailroadSignal> mUpgradeTarget;

	/** Where along the track it is cut. */
	float mSnappedTrackOffset = 0.f;

	/** Whether the signal is for the trains that run against the track's direction. */
	bool mIsReversed = false;
};
