#pragma once

#include "Equipment/KREquipment.h"
#include "KRPortableMinerDispenser.generated.h"

class AKRPortableMiner;
class AKRResourceNode;
class USkeletalMeshComponent;
enum class EResourceForm : uint8;

/** A hand tool that sets down a portable miner on a solid resource node. Each miner uses up one item. Every player sees the preview of the place. */
UCLASS()
class TESSELLARIS_API AKRPortableMinerDispenser : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRPortableMinerDispenser();

	void Tick( float deltaSeconds ) override;
	void UnEquip() override;

	/** Returns whether a portable miner can be set down on the node; false for null. */
	UFUNCTION( BlueprintPure, Category = "Portable Miner" )
	bool IsResourceNodeValid( const AKRResourceNode* resourceNode ) const;
	/** Finds the ground that the player looks at. Without any in reach, returns false and leaves the location as it is. */
	UFUNCTION( BlueprintCallable, Category = "Portable Miner" )
	bool TraceForPortableMinerPlacementLocation( FVector& out_location ) const;

	/** Moves the preview here and, on the owner's machine, for all other players. */
	UFUNCTION( BlueprintCallable, Category = "Portable Miner" )
	void UpdateHologramLocation( FVector location, bool isValidPlacement, bool isVisible );
	void Local_UpdateHologramLocation( const FVector& location, bool isValidPlacement, bool isVisible );

	/** Sets down a miner. Is ignored unless the dispenser is in the player's hands, and both the node and the location are within his reach. */
	UFUNCTION( Server, Reliable )
	void Server_SpawnPortableMiner( FVector location, AKRResourceNode* resourceNode );

protected:
	void HandleDefaultEquipmentActionEvent( EDefaultEquipmentAction action, EDefaultEquipmentActionEvent actionEvent ) override;

	/** The preview. */
	UPROPERTY( VisibleAnywhere, BlueprintReadOnly, Category = "Portable Miner" )
	TObjectPtr<USkeletalMeshComponent> mHologramMeshComponent;

	UPROPERTY( EditDefaultsOnly, Category = "Portable Miner" )
	TSubclassOf<AKRPortableMiner> mPortableMinerClass;

	/** The forms that the resource of a node may have. A node without a solid resource never takes a miner. */
	UPROPERTY( EditDefaultsOnly, Category = "Portable Miner" )
	TArray<EResourceForm> mAllowedResourceForms;

private:
	UFUNCTION( Server, Unreliable )
	void Server_UpdateHologramLocation( FVector location, bool isValidPlacement, bool isVisible );
	UFUNCTION( NetMulticast, Unreliable )
	void Multicast_UpdateHologramLocation( FVector location, bool isValidPlacement, bool isVisible );

	/** Returns the node that the player looks at and the place on it; null if it is none. */
	AKRResourceNode* FindPlacement( const AKRCharacterPlayer& character, FVector& out_location ) const;
	bool IsPlayingEquipMontage( const AKRCharacterPlayer& character ) const;
};
