#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "Curves/CurveFloat.h"
#include "HAL/CriticalSection.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "KRBuildablePortalBase.generated.h"

class AKRBuildablePortalBase;

/** Whether a portal can be linked to another one, or why not. */
UENUM( BlueprintType )
enum class EKRPortalLinkCandidateState : uint8
{
	Invalid,
	Available,
	AlreadyLinked,
	NotMasterPortal,
	NotSatellitePortal,
	HasNoPower,
	ThisPortal,
};

/** An entry in the list from which a player chooses a portal's partner. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRPortalLinkCandidate
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Portal" )
	TObjectPtr<AKRBuildablePortalBase> Portal;

	UPROPERTY( BlueprintReadOnly, Category = "Portal" )
	EKRPortalLinkCandidateState State = EKRPortalLinkCandidateState::Available;
};

/** A snapshot of a portal at the end of its last factory tick. Only a main portal fills in the heat-up. */
USTRUCT()
struct TESSELLARIS_API FKRPortalCachedFactoryTickData
{
	GENERATED_BODY()

	/** The consumption while producing, in megawatts. */
	UPROPERTY( SaveGame )
	float mCachedPowerConsumption = 0.f;

	UPROPERTY( SaveGame )
	bool mCachedIsProducing = false;

	UPROPERTY( SaveGame )
	bool mCachedHasPower = false;

	UPROPERTY( SaveGame )
	bool mCachedHeatUpComplete = false;

	UPROPERTY( SaveGame )
	float mCachedCurrentHeatUpProgress = 0.f;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FKROnLinkedPortalChanged, AKRBuildablePortalBase*, newLinkedPortal );

/**
 * The base of portals, which move a player to the portal that they are linked with. A link joins a main portal and a satellite.
 *
 * Links and traversability are the same at both ends, and change only on the server's game thread. The two ends may tick on different workers at the
 * same time, so in the factory tick each reads nothing of the other but its snapshot.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePortalBase : public AKRBuildableFactory, public IKRActorRepresentationInterface
{
	GENERATED_BODY()

public:
	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// AKRBuildableFactory
	void Factory_Tick( float dt ) override;
	void Dismantle_Implementation() override;
	/** Hides a link that leaves the designer, which would pull the partner into the blueprint, until the blueprint is written. */
	void PreSerializedToBlueprint() override;
	void PostSerializedToBlueprint() override;
	/** Returns the portal's own consumption, or that of a recent teleport if it is higher. */
	float GetProducingPowerConsumptionBase() const override;

	// IKRActorRepresentationInterface
	FRotator GetRealActorRotation() override { return GetActorRotation(); }
	UTexture2D* GetActorRepresentationTexture() override { return mActorRepresentationTexture; }
	UMaterialInterface* GetActorRepresentationCompassMaterial() override { return mCompassMaterialInstance; }
	FText GetActorRepresentationText() override { return mPortalName; }
	void SetActorRepresentationText( const FText& newText ) override { SetPortalName( newText ); }
	FLinearColor GetActorRepresentationColor() override { return mActorRepresentationColor; }
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_Portal; }
	EFogOfWarRevealType GetActorFogOfWarRevealType() override { return EFogOfWarRevealType::FOWRT_Static; }
	float GetActorFogOfWarRevealRadius() override { return mActorRepresentationFogOfWarRevealRadius; }
	ECompassViewDistance GetActorCompassViewDistance() override { return mActorRepresentationViewDistance; }

	UFUNCTION( BlueprintPure, Category = "Portal" )
	FText GetPortalName() const { return mPortalName; }
	UFUNCTION( BlueprintCallable, BlueprintAuthorityOnly, Category = "Portal" )
	void SetPortalName( const FText& name );

	// Links

	UFUNCTION( BlueprintPure, Category = "Portal" )
	AKRBuildablePortalBase* GetLinkedPortal() const { return mLinkedPortal; }
	UFUNCTION( BlueprintPure, Category = "Portal" )
	bool IsPortalTraversable() const { return mIsPortalTraversable; }
	/** Appends every portal of the world, this one included, with its state. */
	UFUNCTION( BlueprintCallable, Category = "Portal" )
	void PopulatePortalLinkCandidates( TArray<FKRPortalLinkCandidate>& out_candidates ) const;
	virtual EKRPortalLinkCandidateState CanLinkToPortal( const AKRBuildablePortalBase* otherPortal ) const;
	/** Links the two portals if both are free and the other one is available, and otherwise does nothing. */
	UFUNCTION( BlueprintCallable, BlueprintAuthorityOnly, Category = "Portal" )
	void MakeLinkToPortal( AKRBuildablePortalBase* otherPortal );
	UFUNCTION( BlueprintCallable, BlueprintAuthorityOnly, Category = "Portal" )
	void DisconnectLinkedPortal();

	/** Returns the snapshot, without the progress of the heat-up. Safe on any thread. */
	UFUNCTION( BlueprintPure, Category = "Portal" )
	FKRPortalCachedFactoryTickData GetCachedFactoryTickData_ThreadSafe() const;

	// Travel. Distances are in kilometres, and power in megawatts.

	/** Gives the place where players enter and leave. */
	UFUNCTION( BlueprintNativeEvent, BlueprintPure, Category = "Portal" )
	void GetPortalSurfaceTransform( FTransform& out_transform ) const;
	/** Raised on the portal that a player leaves from, and on the one at which the player arrives. */
	UFUNCTION( BlueprintNativeEvent, Category = "Portal" )
	void OnPlayerTeleportBegin( AKRCharacterPlayer* player, AKRBuildablePortalBase* toPortal, float totalTravelDistance );
	UFUNCTION( BlueprintNativeEvent, Category = "Portal" )
	void OnPlayerTeleportComplete( AKRCharacterPlayer* player, AKRBuildablePortalBase* fromPortal, float totalTravelDistance );
	/** On the server, makes a powered portal draw the power of a teleport for one second. */
	void OnPlayerTeleportOverDistance( float distance );

	UFUNCTION( BlueprintPure, Category = "Portal" )
	float CalculatePowerConsumptionForDistance( float distance ) const;
	/** Returns the power of a teleport to the partner; 0 without one. */
	UFUNCTION( BlueprintPure, Category = "Portal" )
	float GetEstimatedPowerConsumptionForTeleport() const;
	/** Returns the most that the portal can draw with its present link. */
	virtual float GetMaximumPowerConsumption() const { return FMath::Max( mPowerConsumption, GetEstimatedPowerConsumptionForTeleport() ); }

	/** Raised on both ends when the main portal has heated up, and on clients also when it has cooled down. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Portal" )
	void ReceiveHeatUpComplete();

	UPROPERTY( BlueprintAssignable, Category = "Portal" )
	FKROnLinkedPortalChanged mOnLinkedPortalChanged;

	UPROPERTY( BlueprintAssignable, Category = "Portal" )
	FBuildingStateChanged mOnPortalTraversableChanged;

	/** Broadcast together with ReceiveHeatUpComplete, with whether the main portal is heated up. */
	UPROPERTY( BlueprintAssignable, Category = "Portal" )
	FBuildingStateChanged mOnHeatUpStateChanged;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;

	/** The seconds of a journey, by its distance. */
	UPROPERTY( EditDefaultsOnly, Category = "Portal" )
	FRuntimeFloatCurve mPortalTravelTimeOverDistance;

	/** In seconds. */
	UPROPERTY( EditDefaultsOnly, Category = "Portal" )
	float mMaxPortalTravelTime = 30.f;

protected:
	virtual void FillCachedFactoryTickData( FKRPortalCachedFactoryTickData& out_data ) const;
	/** Returns the consumption while nobody teleports. */
	virtual float GetProducingPowerConsumptionBase_ForPortal() const { return mPowerConsumption; }
	/** These pass the present consumption and the maximum one to the power info. */
	void Factory_UpdatePowerConsumption();
	void Factory_UpdateMaxPowerConsumption();

	/** These open and close both ends. They do nothing on a client, or if the portal is in that state already. */
	void MakePortalTraversable() { SetPairTraversable( true ); }
	void ResetPortalTraversable() { SetPairTraversable( false ); }
	virtual void SetPortalTraversableInternal( bool isNowTraversable );

	virtual void OnLinkedPortalDisconnected() { Factory_UpdateMaxPowerConsumption(); }
	virtual void OnMadeLinkToPortal( AKRBuildablePortalBase* otherPortal ) { Factory_UpdateMaxPowerConsumption(); }

	// The server calls these too, so that listeners behave alike on both sides.
	UFUNCTION()
	virtual void OnRep_LinkedPortal() { mOnLinkedPortalChanged.Broadcast( mLinkedPortal ); }
	UFUNCTION()
	virtual void OnRep_PortalTraversable() { mOnPortalTraversableChanged.Broadcast( mIsPortalTraversable ); }

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_LinkedPortal )
	TObjectPtr<AKRBuildablePortalBase> mLinkedPortal;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_PortalTraversable )
	bool mIsPortalTraversable = false;

	UPROPERTY( EditDefaultsOnly, Category = "Portal" )
	FRuntimeFloatCurve mPowerConsumptionPerTeleportOverDistance;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UTexture2D> mActorRepresentationTexture;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	FLinearColor mActorRepresentationColor = FLinearColor::White;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	ECompassViewDistance mActorRepresentationViewDistance = ECompassViewDistance::CVD_Off;

	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	float mActorRepresentationFogOfWarRevealRadius = 0.f;

	UPROPERTY( SaveGame, Replicated )
	FText mPortalName;

	/** The seconds for which the last teleport still draws its power, and that power. */
	UPROPERTY( SaveGame )
	float mTeleportPowerConsumptionTimeLeft = 0.f;

	UPROPERTY( SaveGame )
	float mTeleportPowerConsumption = 0.f;

private:
	void SetPairTraversable( bool isTraversable );
	/** Drops a loaded link that the partner does not return, and closes a pair of which only one end is open. */
	void RepairLoadedLink();

	/** Guards the snapshot. Never hold the locks of two portals at once. */
	mutable FCriticalSection mCachedFactoryTickDataLock;

	UPROPERTY( SaveGame )
	FKRPortalCachedFactoryTickData mCachedFactoryTickData;

	/** The partner, while the link is hidden from a blueprint. */
	TWeakObjectPtr<AKRBuildablePortalBase> mPortalOutsideBlueprint;
};
