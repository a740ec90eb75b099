#pragma once

#include "Hologram/KRFactoryHologram.h"
#include "KRPipePartHologram.generated.h"

/** The preview of a small pipe building, such as the entrance of a hypertube. It snaps its first connection onto a free one near the aim. */
UCLASS()
class TESSELLARIS_API AKRPipePartHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	bool TrySnapToActor( const FHitResult& hitResult ) override { return false; }
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	bool CanNudgeHologram() const override;
	void GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const override;

	/** Puts the part's connection onto another, facing it. On a snap point it faces away from the side on which the location lies. */
	void SnapToConnection( UKRPipeConnectionComponentBase* connection, const FVector& location );

protected:
	void CheckValidPlacement() override;
	void CheckValidFloor() override;
	void CheckBlueprintCommingling() override;
	void ConfigureComponents( AKRBuildable* inBuildable ) const override;

private:
	UKRPipeConnectionComponentBase* FindConnectionAt( const FHitResult& hitResult ) const;

	/** The hologram's own connection, or null if it has none. */
	UPROPERTY()
	TObjectPtr<UKRPipeConnectionComponentBase> mSnapConnection;

	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<UKRPipeConnectionComponentBase> mSnappedConnectionComponent;
};
