#pragma once

#include "GameFramework/Actor.h"
#include "Kernels/KRProximityKernels.h"
#include "Subsystems/WorldSubsystem.h"
#include "KRProximitySubsystem.generated.h"

class AKRPlayerController;
class AKRPlayerControllerBase;
class AKRProximitySubsystem;
class UDecalComponent;
class UKRMapArea;
class UMaterialInterface;
class UParticleSystem;

/** The ambient particles of some map areas. */
USTRUCT( BlueprintType )
struct FMapAreaParticleCollection
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Proximity" )
	TArray<TSubclassOf<UKRMapArea>> Areas;

	UPROPERTY( EditAnywhere, Category = "Proximity" )
	TObjectPtr<UParticleSystem> Particle;
};

/** Remembers the proximity subsystem of one world. */
UCLASS()
class UKRProximitySubsystemHolder : public UWorldSubsystem
{
	GENERATED_BODY()

public:
	TWeakObjectPtr<AKRProximitySubsystem> SubsystemPtr;
};

/**
 * Knows where the buildings of a world stand, and answers whether a location lies near a base. For a local player it also follows the pawn,
 * keeps a pool of decals and knows the particles of the map areas. Each world has its own, spawned on first use. Game thread only.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRProximitySubsystem : public AActor
{
	GENERATED_BODY()

public:
	AKRProximitySubsystem();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	/** Returns the subsystem of the object's world, spawning it if there is none. Returns null if it cannot be spawned. */
	UFUNCTION( BlueprintCallable, Category = "Proximity" )
	static AKRProximitySubsystem* GetProximitySubsystem( UObject* World );

	/** Registers the actor's location with the subsystem of its world. */
	UFUNCTION( BlueprintCallable, Category = "Proximity" )
	static void StaticRegisterFactoryBuildingToProximitySystem( AActor* Actor, float Weight );
	/** Removes the actor's location from the subsystem of its world. It never spawns one. */
	UFUNCTION( BlueprintCallable, Category = "Proximity" )
	static void StaticRemoveFactoryBuildingToProximitySystem( AActor* Actor, float Weight );

	/** Adds an entry, also if there is an equal one. */
	UFUNCTION()
	void RegisterFactoryBuildingToProximitySystem( FVector Location, float Weight );
	/** Removes one entry with this weight and, in single precision, this location. */
	UFUNCTION()
	void RemoveFactoryBuildingToProximitySystem( FVector Location, float Weight );

	/** Returns whether the summed weight, rounded up, of the buildings closer than the range reaches the minimum. With bIgnoreWeight, each counts 1. */
	UFUNCTION( BlueprintPure, Category = "Proximity" )
	bool IsNearBase( const FVector& Location, float Range, int32 MinimumRequiredBuildables, bool bIgnoreWeight = false ) const;

	/** Returns the particles of the first collection that lists the area, or null. */
	UFUNCTION( BlueprintPure, Category = "Proximity" )
	UParticleSystem* GetParticleSystemFromMapArea( TSubclassOf<UKRMapArea> inArea ) const;

	/** Shows a decal. When the pool is full, the oldest decal is moved here. */
	void SpawnPooledDecal( const UObject* WorldContext, UMaterialInterface* Material, FVector DecalSize, FVector Location, FRotator Rotation, float LifeSpan );

	/** Starts to follow a local controller, which must have made itself this actor's owner. */
	void SetupPlayerBinds( AKRPlayerController* controller );

	UFUNCTION( BlueprintNativeEvent, Category = "Proximity" )
	void OnEnteredMapArea( AKRPlayerControllerBase* playerController, TSubclassOf<UKRMapArea> newArea );

	/** Attaches this actor to the player's new pawn. */
	UFUNCTION( BlueprintNativeEvent, Category = "Proximity" )
	void OnPawnChanged( APawn* newPawn );

	UPROPERTY( BlueprintReadOnly, Category = "Proximity" )
	TObjectPtr<AKRPlayerController> mOwningController;

	UPROPERTY( VisibleAnywhere, Category = "Proximity" )
	TObjectPtr<USceneComponent> mRootComponent;

	UPROPERTY( EditDefaultsOnly, Category = "Proximity" )
	TArray<FMapAreaParticleCollection> mMapAreaParticleCollection;

	/** The decals in use, oldest first. */
	UPROPERTY()
	TArray<TObjectPtr<UDecalComponent>> mPooledDecals;

	UPROPERTY( EditDefaultsOnly, Category = "Proximity" )
	int32 mMaxNumDecals = 20;

	/** The edge length of the regions into which the buildings are sorted. It must not change once a building is registered. */
	UPROPERTY( EditDefaultsOnly, Category = "Proximity" )
	float mRegionSize = 25000.f;

private:
	/** Returns the world's subsystem, or null if it has none yet. */
	static AKRProximitySubsystem* FindProximitySubsystem( const UWorld* world );

	/** Returns the nearest point of the grid, in world units. */
	FIntVector GetRegionKey( const FVector& location ) const;
	/** Calls the function at least for every region that the box around the location touches, and for none twice. */
	void ForEachRegionNear( const FVector& location, double range, TFunctionRef<void( const TArray<FProximityEntry>& )> function ) const;

	TMap<FIntVector, TArray<FProximityEntry>> mRegionEntries;
};
