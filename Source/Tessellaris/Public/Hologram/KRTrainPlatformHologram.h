#pragma once

#include "Hologram/KRFactoryHologram.h"

#include "KRTrainPlatformHologram.generated.h"

class AKRRailroadTrackHologram;
class UKRTrainPlatformConnection;

/**
 * The preview of a train platform. It snaps to the free end of another platform, and brings a track of its own.
 *
 * The track is a child hologram, which is laid anew whenever the platform moves.
 */
UCLASS()
class TESSELLARIS_API AKRTrainPlatformHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	void SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator ) override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	void PostHologramPlacement( const FHitResult& hitResult ) override;
	void OnHologramTransformUpdated() override;
	/** A snapped platform can only be turned around. */
	int32 GetRotationStep() const override;
	void GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const override;
	/** Also finds the neighbours at the place that the message gives. */
	void PostConstructMessageDeserialization() override;
	AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) override;

protected:
	// AKRHologram
	TSubclassOf<AKRHologram> GetAllowedChildClass( FName childName ) const override;
	void LimitConstructMessageValues() override;
	USceneComponent* SetupComponent(
		USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName ) override;

	// AKRBuildableHologram
	void PreConfigureActor( AKRBuildable* inBuildable ) override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;
	/** Joins the platform to its neighbours. */
	void ConfigureComponents( AKRBuildable* inBuildable ) const override;

	/** Whether the platform can only be built next to another one. */
	UPROPERTY( EditDefaultsOnly, Category = "Train Platform" )
	bool mRequireSnapToPlatform = false;

	/** The recipe of the platform's track. */
	UPROPERTY( EditDefaultsOnly, Category = "Train Platform" )
	TSubclassOf<UKRRecipe> mRailroadTrackRecipe;

	UPROPERTY( Replicated )
	TObjectPtr<AKRRailroadTrackHologram> mRailroadTrackHologram;

	/** The hologram's own connections. */
	UPROPERTY()
	TObjectPtr<UKRTrainPlatformConnection> mPlatformConnectionComponents[ 2 ];

	/** The free connection of another platform that lies at each of them, or null. */
	UPROPERTY( CustomSerialization )
	TObjectPtr<UKRTrainPlatformConnection> mConnectedPlatformComponents[ 2 ];

private:
	/** Returns the free connection of a standing platform that is nearest to a location and nearer than the distance, or null. */
	UKRTrainPlatformConnection* FindOverlappingConnectionComponent( const FVector& location, float snapDistance ) const;
	/** Finds the connections of other platforms that the hologram's own ones would join. */
	void FindNeighbours( float snapDistance );
	/** Refuses a platform that needs a neighbour and has none. */
	void CheckNeighbours();

	/** Stands the hologram end to end with the platform of a connection. */
	void SnapToConnection( const UKRTrainPlatformConnection& connection );
	void LayRailroadTrack();

	/** Returns whether the platform faces against the first platform of the row that it is snapped to. */
	bool IsOrientationReversed() const;
};

/** The preview of a train station, which is placed like any other platform. */
UCLASS()
class TESSELLARIS_API AKRTrainStationHologram : public AKRTrainPlatformHologram
{
	GENERATED_BODY()
};
