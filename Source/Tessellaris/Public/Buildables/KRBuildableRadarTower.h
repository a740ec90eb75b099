#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "KRBuildableRadarTower.generated.h"

class AKRCreatureSpawner;
class AKRDropPod;
class AKRResourceNodeBase;
class UKRRadarTowerRepresentation;

/**
 * Shows the players what lies around it, up to mRevealRadius away on the map.
 *
 * With power, it clears the fog of war. While it produces, it also reveals the resource nodes that the players can scan for, and its representation tells how
 * many of the other scannable things are left. Those are counted from the lists of AKRScannableSubsystem, so their actors need not be loaded. Only the
 * server scans and counts.
 */
UCLASS()
class TESSELLARIS_API AKRBuildableRadarTower : public AKRBuildableFactory, public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRActorRepresentationInterface
	bool AddAsRepresentation() override;
	FVector GetRealActorLocation() override;
	FRotator GetRealActorRotation() override { return GetActorRotation(); }
	UTexture2D* GetActorRepresentationTexture() override { return mActorRepresentationTexture; }
	FText GetActorRepresentationText() override { return GetRepresentationText(); }
	void SetActorRepresentationText( const FText& newText ) override { SetRepresentationText( newText ); }
	FLinearColor GetActorRepresentationColor() override { return GetDefaultRepresentationColor(); }
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_RadarTower; }
	EFogOfWarRevealType GetActorFogOfWarRevealType() override;
	float GetActorFogOfWarRevealRadius() override { return mRevealRadius; }
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterialInstance; }

	UFUNCTION( BlueprintPure, Category = "Radar Tower" )
	float GetRevealRadius() const { return mRevealRadius; }
	/** Returns whether the location is near enough to be scanned, at whatever height. */
	UFUNCTION( BlueprintPure, Category = "Radar Tower" )
	bool IsLocationWithinRevealRadius( const FVector& location ) const;
	/** Returns the tower's representation. On a client it is null until the representation has arrived. */
	UFUNCTION( BlueprintCallable, Category = "Radar Tower" )
	UKRRadarTowerRepresentation* FindRadarTowerRepresentation();
	/** Returns the items that this tower can look for, each once. */
	TArray<TSubclassOf<UKRItemDescriptor>> GetAvailableScannableDescriptors() const;

	// --- Resource nodes. Each node that the tower holds has been revealed once by it, and is released once ---

	/** Reveals the nodes in range that the players can scan for, if the tower is producing. */
	void ScanForResources();
	/** Reveals the nodes, and adds them to those that the tower holds. */
	void AddResourceNodes( const TArray<AKRResourceNodeBase*>& nodes );
	void ClearScannedResources();

	// --- Counting ---

	/** Counts the things of the kinds that have become available since the last count. */
	void ScanForObjects();
	/** Counts everything anew, after the lists of the level have changed. */
	void RecountObjects();
	/** These four change a count when a thing in range has gone or come. Call them on the server only. */
	void TryRemovePickup( AActor* pickup );
	void TryRemoveDropPod( AKRDropPod* dropPod );
	void TryAddCreatureSpawner( AKRCreatureSpawner* creatureSpawner );
	void TryRemoveCreatureSpawner( AKRCreatureSpawner* creatureSpawner );
	/** Returns how many things of each kind are left in range. A kind of which none is left is absent. */
	const TMap<TSubclassOf<UKRItemDescriptor>, int32>& GetScannedDescriptorCounts() const { return mScannedDescriptorCounts; }

protected:
	void Factory_StartProducing() override;
	void Factory_StopProducing() override;

	// Content answers these with how the tower looks on the map.
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Radar Tower" )
	float GetTowerHeight();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Radar Tower" )
	FText GetRepresentationText();
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Radar Tower" )
	void SetRepresentationText( const FText& text );
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Radar Tower" )
	FLinearColor GetDefaultRepresentationColor();

	/** In world units. */
	UPROPERTY( EditDefaultsOnly, Category = "Radar Tower" )
	float mRevealRadius = 100000.f;

	/** A list for content. The scan does not read it. */
	UPROPERTY( EditDefaultsOnly, Category = "Radar Tower" )
	TArray<TSubclassOf<UKRItemDescriptor>> mScannableDescriptors;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;

private:
	UFUNCTION()
	void OnNewScannableObjectUnlocked( TSubclassOf<UKRItemDescriptor> itemDescriptor );
	/** Lets the representation clear the fog, or stop doing so. */
	UFUNCTION()
	void OnPowerChanged( bool hasPower ) { UpdateRepresentation(); }
	void OnProductionStarted();
	void OnProductionStopped();

	/** Returns the kind to count for a thing, by the first class to scan for that is its class, or else a parent of that; null without one. */
	TSubclassOf<UKRItemDescriptor> FindDescriptorForClass( const UClass* foundClass ) const;
	void ChangeCount( TSubclassOf<UKRItemDescriptor> itemDescriptor, int32 change );
	/** Shows the counts in the tower's representation, or none while the tower does not produce. */
	void UpdateRepresentationValues();

	UPROPERTY( Transient )
	TArray<TObjectPtr<AKRResourceNodeBase>> mScannedResourceNodes;

	UPROPERTY( Transient )
	TObjectPtr<UKRRadarTowerRepresentation> mRadarTowerRepresentation;

	/** The item for which things of a class are counted, in the order in which the classes became available. If several items name a class, the first counts. */
	UPROPERTY( Transient )
	TMap<TSubclassOf<AActor>, TSubclassOf<UKRItemDescriptor>> mScanClassToDescriptor;

	UPROPERTY( Transient )
	TMap<TSubclassOf<UKRItemDescriptor>, int32> mScannedDescriptorCounts;
};
