#pragma once

#include "Buildables/KRDismantleInterface.h"
#include "Equipment/KRPortableMiner.h"
#include "Templates/SubclassOf.h"
#include "HandDrill.generated.h"

class UKRItemDescriptor;

/** A portable miner that the build gun takes back, together with what it has mined. */
UCLASS( Abstract )
class SAMPLECONTENT_API AHandDrill : public AKRPortableMiner, public IKRDismantleInterface
{
	GENERATED_BODY()

public:
	bool CanDismantle_Implementation() const override { return true; }
	/** Adds the drill also while building is free, because it was made at a bench. */
	void GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const override;
	FVector GetRefundSpawnLocationAndArea_Implementation( const FVector& aimHitLocation, float& out_radius ) const override;
	void Dismantle_Implementation() override { Destroy(); }
	void StartIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter ) override;
	void StopIsLookedAtForDismantle_Implementation( AKRCharacterPlayer* byCharacter ) override;
	FText GetDismantleDisplayName_Implementation( AKRCharacterPlayer* byCharacter ) const override;

private:
	/** The item that a player sets down as this drill. */
	UPROPERTY( EditDefaultsOnly, Category = "Dismantle" )
	TSubclassOf<UKRItemDescriptor> mItemClass;
};
