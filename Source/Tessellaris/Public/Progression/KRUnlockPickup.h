#pragma once

#include "Character/KRUseableInterface.h"
#include "Rendering/KRSignificanceInterface.h"
#include "Replication/KRStaticReplicatedActor.h"
#include "Save/KRSaveInterface.h"
#include "KRUnlockPickup.generated.h"

class UKRSchematic;
class USphereComponent;
class UStaticMesh;
class UStaticMeshComponent;

/** Whether an unlock pickup can still be picked up. It is unknown until the server begins play. */
UENUM( BlueprintType )
enum class ESchematicPickupState : uint8
{
	Unknown,
	Available,
	Collected,
};

/** A collectible in the map that grants a schematic when a player uses it. It also counts as collected once the schematic is bought elsewhere. */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRUnlockPickup : public AKRStaticReplicatedActor, public IKRUseableInterface, public IKRSaveInterface, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	void Serialize( FArchive& ar ) override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	bool ShouldSave_Implementation() const override { return mPickupState == ESchematicPickupState::Collected; }

	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override { PickUpByCharacter( byCharacter ); }
	bool IsUseable_Implementation() const override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;

	/** Grants the schematic, unless it is purchased, and marks the pickup as collected. Does nothing on a client. */
	virtual void PickUpByCharacter( AKRCharacterPlayer* character );

protected:
	UFUNCTION( NetMulticast, Unreliable )
	void Multicast_PlayPickupEffect( AKRCharacterPlayer* byCharacter );
	UFUNCTION( BlueprintImplementableEvent, Category = "Pickup" )
	void PlayPickupEffect( AKRCharacterPlayer* byCharacter );
	/** Raised at the start of play and whenever mPickupState changes. */
	UFUNCTION( BlueprintNativeEvent, Category = "Pickup" )
	void UpdateVisuals();

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Pickup" )
	TSubclassOf<UKRSchematic> mSchematic;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_PickedUp, BlueprintReadOnly, Category = "Pickup" )
	ESchematicPickupState mPickupState = ESchematicPickupState::Unknown;

private:
	UFUNCTION()
	void SomeSchematicPurchased( TSubclassOf<UKRSchematic> schematic );
	UFUNCTION()
	void OnRep_PickedUp() { UpdateVisuals(); }

	void MarkAsCollected();
};

/** An unlock pickup that shows the customization it grants as a floating mesh. Once collected, it can be neither seen nor used. */
UCLASS()
class TESSELLARIS_API AKRUnlockPickup_Customization : public AKRUnlockPickup
{
	GENERATED_BODY()

public:
	AKRUnlockPickup_Customization();

	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;

	/** Chooses and scales the mesh, and fits the use volume around it. */
	UFUNCTION( BlueprintCallable, Category = "Pickup" )
	void UpdateMesh();

protected:
	void UpdateVisuals_Implementation() override;

	/** Without one, the pickup shows the mesh of the customization that it grants. */
	UPROPERTY( EditAnywhere, Category = "Pickup" )
	TObjectPtr<UStaticMesh> mPickupMesh;

	/** With 0 or less, the mesh keeps its scale. */
	UPROPERTY( EditAnywhere, Category = "Pickup" )
	float mPickupMeshSize = 200.f;

	UPROPERTY( VisibleAnywhere, Category = "Pickup" )
	TObjectPtr<UStaticMeshComponent> mStaticMeshComponent;

	/** The use volume. */
	UPROPERTY( VisibleAnywhere, Category = "Pickup" )
	TObjectPtr<USphereComponent> mSphereComponent;

private:
	/** Returns the mesh of the schematic's last customization unlock that has one, or null. */
	UStaticMesh* FindCustomizationMesh() const;
};
