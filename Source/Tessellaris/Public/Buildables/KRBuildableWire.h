#pragma once

#include "Buildables/KRBuildable.h"
#include "KRBuildableWire.generated.h"

class UStaticMeshComponent;

/** One straight strand of a wire. */
USTRUCT()
struct TESSELLARIS_API FWireInstance
{
	GENERATED_BODY()

	/** The component that draws the strand. It is created again when it is missing. */
	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> WireMesh;

	/** The strand's ends in the world. Index 0 lies at the wire's end 0. */
	UPROPERTY( SaveGame )
	FVector Locations[ 2 ] = { FVector::ZeroVector, FVector::ZeroVector };

	/** The same two points, relative to the wire. */
	UPROPERTY( SaveGame )
	FVector CachedRelativeLocations[ 2 ] = { FVector::ZeroVector, FVector::ZeroVector };
};

/**
 * A wire between two circuit connections. It is drawn as one strand for each pair of attachment points.
 *
 * The placement tools enforce the length limits and the number of wires at a connection; the wire itself only refuses missing ends.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableWire : public AKRBuildable
{
	GENERATED_BODY()

public:
	AKRBuildableWire( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Serialize( FArchive& ar ) override;
	void BeginPlay() override;
	void Destroyed() override;
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;

	// AKRBuildable
	int32 GetDismantleRefundReturnsMultiplier() const override { return GetCostMultiplierForLength( mCachedLength, mLengthPerCost ); }
	bool ShouldBeConsideredForBase_Implementation() override { return false; }
	void StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter ) override;
	TSoftClassPtr<UKRMaterialEffect_Build> GetBuildEffectTemplate_Implementation() const override;
	/** A wire does not dissolve: it goes at once. */
	TSoftClassPtr<UKRMaterialEffect_Build> GetDismantleEffectTemplate_Implementation() const override { return {}; }

	// The ends

	/**
	 * Links two connections and joins their circuits. A wire that has other ends must be disconnected first. Does nothing on a client.
	 *
	 * @return false if an end is missing or being destroyed, or if the world has no circuit subsystem.
	 */
	bool Connect( UKRCircuitConnectionComponent* first, UKRCircuitConnectionComponent* second );
	/** Detaches the wire from both ends. Does nothing on a client. */
	void Disconnect();
	/** Returns whether at least one end exists. */
	bool IsConnected() const { return mConnections[ 0 ].IsValid() || mConnections[ 1 ].IsValid(); }

	/** Returns the end that is not the given one, or null unless both ends exist. */
	UKRCircuitConnectionComponent* GetOppositeConnection( const UKRCircuitConnectionComponent* connection ) const;
	/** Returns end 0 or 1, and null for any other index. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	UKRCircuitConnectionComponent* GetConnection( int32 index ) const;
	/** Returns the world location of end 0 or 1, and the wire's own for any other index. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	FVector GetConnectionLocation( int32 index ) const;
	UFUNCTION( BlueprintPure, Category = "Power" )
	float GetLength() const { return mCachedLength; }

	// The strands

	const TArray<FWireInstance>& GetWireInstances() const { return mWireInstances; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	TArray<UStaticMeshComponent*> GetWireInstanceMeshes() const;
	/** Returns the strand that this component draws, or null. */
	const FWireInstance* GetWireInstanceForMeshComponent( const UStaticMeshComponent* meshComponent ) const;

	/** Creates the missing meshes, and places all of them. */
	void UpdateWireMeshes();
	/** Returns a new, unregistered component for a strand, or null if the class has no wire mesh. */
	UStaticMeshComponent* CreateNewWireMesh();
	void DestroyWireInstances();

	/** Appends the strands, without meshes, that a wire with this transform has between two connections. */
	static void CreateWireInstancesBetweenConnections( TArray<FWireInstance>& out_wireInstances, const UKRCircuitConnectionComponent* first,
		const UKRCircuitConnectionComponent* second, const FTransform& wireTransform );
	/** Returns a strand, without a mesh, between two world locations. */
	static FWireInstance CreateWireInstance( const FVector& firstLocation, const FVector& secondLocation, const FTransform& wireTransform );
	/** Stretches the strand's mesh, if it has one, between its two locations. */
	static void UpdateWireInstanceMesh( const FWireInstance& wireInstance );

	/** The component tag of every strand's mesh. */
	static const FName mWireMeshTag;

	/** The longest wire that can be placed, in centimetres. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mMaxLength = 10000.f;

	/** The longest wire that can be placed between two power towers. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mMaxPowerTowerLength = 30000.f;

	/** The length for which the recipe is paid once. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	float mLengthPerCost = 100.f;

	/** The kind of circuit to whose connections the wire can be attached. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	TSubclassOf<UKRCircuit> mCircuitType;

	/** The mesh of one strand. It must be 100 units long, along its X axis. */
	UPROPERTY( EditDefaultsOnly, Category = "Power" )
	TObjectPtr<UStaticMesh> mWireMesh;

private:
	/** Computes the end locations, the length and the strands from the ends. The server calls it too. */
	UFUNCTION()
	void OnRep_Connections();

	void SerializeConnections( FArchive& ar );
	/** Replaces the strands with new ones, without meshes, between the current ends. */
	void RecreateWireInstances();

	/** Saved by Serialize. */
	UPROPERTY( ReplicatedUsing = OnRep_Connections )
	TWeakObjectPtr<UKRCircuitConnectionComponent> mConnections[ 2 ];

	UPROPERTY( Replicated )
	FVector mConnectionLocations[ 2 ] = { FVector::ZeroVector, FVector::ZeroVector };

	UPROPERTY( SaveGame )
	TArray<FWireInstance> mWireInstances;

	/** The distance between the two ends. */
	UPROPERTY( SaveGame )
	float mCachedLength = 0.f;
};
