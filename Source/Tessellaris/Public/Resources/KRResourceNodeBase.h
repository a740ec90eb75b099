#pragma once

#include "Buildables/KRClearanceInterface.h"
#include "Character/KRUseableInterface.h"
#include "Rendering/KRSignificanceInterface.h"
#include "Replication/KRStaticReplicatedActor.h"
#include "Resources/KRExtractableResourceInterface.h"
#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRResourceNodeType.h"
#include "Save/KRSaveInterface.h"
#include "UObject/SoftObjectPtr.h"
#include "KRResourceNodeBase.generated.h"

class UBoxComponent;
class UDecalComponent;
class UKRResourceNodeRepresentation;
class UParticleSystem;
class UParticleSystemComponent;

/** The node's resource cannot be taken by hand. */
UCLASS()
class TESSELLARIS_API UKRUseState_NonConveyorResource : public UKRUseState
{
	GENERATED_BODY()
};

/** A fixed place that a resource comes from. Occupation is not saved: a building occupies its node again when it begins play. */
UCLASS( Abstract )
class TESSELLARIS_API AKRResourceNodeBase : public AKRStaticReplicatedActor,
											public IKRExtractableResourceInterface,
											public IKRUseableInterface,
											public IKRSaveInterface,
											public IKRSignificanceInterface,
											public IKRClearanceInterface
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override { mIsSignificant = true; }
	void LostSignificance_Implementation() override { mIsSignificant = false; }
	float GetSignificanceRange() override { return mSignificanceRange; }
	void GainedSignificance_Native() override;
	void LostSignificance_Native() override;

	// IKRSaveInterface
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// IKRUseableInterface
	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;

	// IKRExtractableResourceInterface
	void SetIsOccupied( bool occupied ) override;
	bool IsOccupied() const override { return mIsOccupied; }
	bool CanBecomeOccupied() const override { return true; }
	bool HasAnyResources() const override { return false; }
	TSubclassOf<UKRResourceDescriptor> GetResourceClass() const override { return mResourceClass; }
	int32 ExtractResource( int32 amount ) override { return 0; }
	float GetExtractionSpeedMultiplier() const override { return 0.f; }
	FVector GetPlacementLocation( const FVector& hitLocation ) const override { return GetActorLocation(); }
	bool CanPlaceResourceExtractor() const override { return false; }

	// IKRClearanceInterface
	void GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const override { out_data.Append( mClearanceData ); }

	void InitResource( TSubclassOf<UKRResourceDescriptor> resourceClass ) { mResourceClass = resourceClass; }
	UFUNCTION( BlueprintPure, Category = "Resource" )
	EResourceForm GetResourceForm() const { return UKRItemDescriptor::GetForm( mResourceClass ); }
	UFUNCTION( BlueprintPure, Category = "Resource" )
	FText GetResourceName() const { return UKRItemDescriptor::GetItemName( mResourceClass ); }
	UFUNCTION( BlueprintPure, Category = "Resource" )
	EResourceNodeType GetResourceNodeType() const { return mResourceNodeType; }
	UFUNCTION( BlueprintPure, Category = "Significance" )
	bool IsSignificant() const { return mIsSignificant; }

	// --- The map. Reveals are counted, and the node is shown while any of them lasts. ---

	/** Reveals the node on this machine for a number of seconds. With 0, the reveal lasts until RemoveResourceNodeScan_Local. */
	void ScanResourceNode_Local( float duration );
	void RemoveResourceNodeScan_Local();
	/** Reveals the node to all players until RemoveResourceNodeScan_Server. Both do nothing on a client. */
	void ScanResourceNodeScan_Server();
	void RemoveResourceNodeScan_Server();
	/** Creates or removes the node's representation to match the reveals. Without a manager, tries again in the next tick. */
	void UpdateNodeRepresentation();
	/** Asks the manager to update the node's representation, if it has one. */
	void RefreshRepresentation();

	// --- Components ---

	/** Builds the collision box and the decal, and fits both to the resource. This serves whoever places or edits a node. */
	UFUNCTION( BlueprintCallable, Category = "Resource" )
	void UpdateMeshFromDescriptor( bool needRegister = true );
	/** Creates the box if it is missing, and creates or destroys the decal as the resource and mAllowDecal ask. */
	void ConditionallySetupComponents( bool needRegister );
	/** Destroys the highlight unless mDoSpawnParticle is set. */
	UFUNCTION( BlueprintCallable, Category = "Resource" )
	void UpdateHighlightParticleSystem();
	/** Returns the actor that shows the node's mesh, or null while it is not loaded. */
	UFUNCTION( BlueprintPure, Category = "Resource" )
	AActor* GetMeshActor() const;

protected:
	UFUNCTION( BlueprintImplementableEvent, Category = "Resource" )
	void OnIsOccupiedChanged( bool newIsOccupied );
	// Content raises and answers these two; the node itself never does.
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Resource" )
	void ToggleResourcePickUI( AKRCharacterPlayer* player );
	UFUNCTION( BlueprintImplementableEvent, BlueprintCallable, Category = "Resource" )
	void ClearWidget();

	/** The server calls this too. */
	UFUNCTION()
	virtual void OnRep_IsOccupied();
	UFUNCTION()
	void OnRep_ServerMapReveals() { UpdateNodeRepresentation(); }

	UPROPERTY( EditAnywhere, Category = "Resource" )
	TSubclassOf<UKRResourceDescriptor> mResourceClass;

	/** Paints the resource on the ground; null for a resource without a decal material. */
	UPROPERTY( VisibleAnywhere, Category = "Resource" )
	TObjectPtr<UDecalComponent> mDecalComponent;

	/** Lets traces and overlaps find the node. It is the root component. */
	UPROPERTY( VisibleAnywhere, Category = "Resource" )
	TObjectPtr<UBoxComponent> mBoxComponent;

	UPROPERTY( ReplicatedUsing=OnRep_IsOccupied )
	bool mIsOccupied = false;

	/** The number of reveals that were made on this machine. */
	int32 mLocalMapReveals = 0;

	/** The number of reveals that the server made for all players. */
	UPROPERTY( ReplicatedUsing=OnRep_ServerMapReveals )
	int32 mServerMapReveals = 0;

	UPROPERTY( Transient )
	TObjectPtr<UKRResourceNodeRepresentation> mResourceNodeRepresentation;

	EResourceNodeType mResourceNodeType = EResourceNodeType::Node;

	UPROPERTY( EditAnywhere, Category = "Resource" )
	bool mAllowDecal = true;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Highlight" )
	TObjectPtr<UParticleSystem> mHighlightParticleSystemTemplate;

	/** The effect that draws the eye to an unused node. Content creates it; the node only destroys it. */
	UPROPERTY( BlueprintReadWrite, Category = "Highlight" )
	TObjectPtr<UParticleSystemComponent> mHighlightParticleSystemComponent;

	/** Whether the highlight is wanted. It is cleared for good when a highlighted node becomes occupied. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, SaveGame, Replicated, Category = "Highlight" )
	bool mDoSpawnParticle = true;

	UPROPERTY( EditAnywhere, Category = "Clearance" )
	TArray<FKRClearanceData> mClearanceData;

	UPROPERTY( EditAnywhere, Category = "Resource" )
	TSoftObjectPtr<AActor> mMeshActor;

	UPROPERTY( EditAnywhere, Category = "Significance" )
	bool mAddToSignificanceManager = true;

	UPROPERTY( EditAnywhere, Category = "Significance" )
	float mSignificanceRange = 18000.f;

private:
	void SetServerMapReveals( int32 count );
	void SetupBox( bool needRegister );
	void SetupDecal( bool needRegister );

	bool mIsSignificant = false;
};
