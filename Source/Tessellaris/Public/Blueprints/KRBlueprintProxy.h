#pragma once

#include "Buildables/KRDismantleInterface.h"
#include "Factory/KRLightweightBuildableTypes.h"
#include "GameFramework/Actor.h"
#include "Save/KRSaveInterface.h"
#include "KRBlueprintProxy.generated.h"

class AKRBuildable;
class UBoxComponent;
class UKRBlueprintDescriptor;

/** Groups the buildings that one placement of a blueprint created. It destroys itself when the last of them is gone. */
UCLASS()
class TESSELLARIS_API AKRBlueprintProxy : public AActor, public IKRSaveInterface, public IKRDismantleInterface
{
	GENERATED_BODY()

public:
	AKRBlueprintProxy();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return true; }

	// Dismantling. The buildings refund and remove themselves, and the proxy goes with the last of them.
	bool CanDismantle_Implementation() const override;
	void GetDismantleDependencies_Implementation( TArray<AActor*>& out_dismantleDependencies ) const override;
	void GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const override;
	void GetDismantleDisqualifiers_Implementation(
		TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const override;
	FVector GetRefundSpawnLocationAndArea_Implementation( const FVector& aimHitLocation, float& out_radius ) const override;
	void StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter ) override;
	void StopIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter ) override;
	FText GetDismantleDisplayName_Implementation( AKRCharacterPlayer* byCharacter ) const override;

	/** Returns the descriptor that has the blueprint's name, or null if this machine knows no such blueprint. */
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	UKRBlueprintDescriptor* GetBlueprintDescriptor();
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	FText GetBlueprintName() const { return mBlueprintName; }
	/** Returns the box around the blueprint, to which holograms snap. */
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	UBoxComponent* GetBoundingBox() const { return mBoundingBox; }
	/** Returns the bounds of the blueprint, relative to the proxy. */
	const FBox& GetLocalBounds() const { return mLocalBounds; }

	/** Names the blueprint and gives it its bounds. Clients receive them only once, so call this before the spawn is finished. */
	void SetBlueprint( UKRBlueprintDescriptor* descriptor, const FBox& localBounds );

	/** Makes the buildings the members of this placement, and this proxy theirs. */
	void AssignBuildables( const TArray<AKRBuildable*>& buildables );
	void RegisterBuildable( AKRBuildable* buildable ) { mBuildables.AddUnique( buildable ); }
	void UnregisterBuildable( AKRBuildable* buildable );
	UFUNCTION( BlueprintPure, Category = "Blueprint" )
	TArray<AKRBuildable*> GetBuildables() const { return mBuildables; }
	/** Appends the buildings. Returns their number. */
	UFUNCTION( BlueprintCallable, Category = "Blueprint" )
	int32 CollectBuildables( TArray<AKRBuildable*>& out_buildables ) const;

	void RegisterLightweightInstance( TSubclassOf<AKRBuildable> buildableClass, int32 index );
	void UnregisterLightweightInstance( TSubclassOf<AKRBuildable> buildableClass, int32 index );
	bool HasAnyLightweightInstances() const;
	const TArray<FBuildableClassLightweightIndices>& GetLightweightClassAndIndices() const { return mLightweightClassAndIndices; }

private:
	FBuildableClassLightweightIndices& FindOrAddLightweightIndiceEntry( TSubclassOf<AKRBuildable> buildableClass );
	void OnMemberRemoved();

	UFUNCTION()
	void OnRep_BlueprintName();
	UFUNCTION()
	void OnRep_LocalBounds();
	UFUNCTION()
	void OnRep_LightweightIndices();

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_BlueprintName )
	FText mBlueprintName;

	/** The bounds of the blueprint, relative to the proxy. */
	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_LocalBounds )
	FBox mLocalBounds = FBox( ForceInit );

	/** Not saved: the buildings register again when they begin play. */
	UPROPERTY( Replicated )
	TArray<TObjectPtr<AKRBuildable>> mBuildables;

	/** Not saved either: the indices change at a load, and the lightweight subsystem registers the lightweights again. */
	UPROPERTY( ReplicatedUsing=OnRep_LightweightIndices )
	TArray<FBuildableClassLightweightIndices> mLightweightClassAndIndices;

	UPROPERTY()
	TObjectPtr<UKRBlueprintDescriptor> mBlueprintDescriptor;

	UPROPERTY()
	TObjectPtr<UBoxComponent> mBoundingBox;
};
