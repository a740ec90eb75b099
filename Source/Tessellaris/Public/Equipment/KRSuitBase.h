#pragma once

#include "Equipment/KREquipment.h"
#include "KRSuitBase.generated.h"

class UMaterialInterface;

/** The materials for one named slot of the character's two meshes. */
USTRUCT( BlueprintType )
struct FMaterialAndSlotName
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Suit" )
	FName SlotName;

	/** The material of the first-person mesh. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Suit" )
	TObjectPtr<UMaterialInterface> Material;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Suit" )
	TObjectPtr<UMaterialInterface> Material3P;
};

/** Worn equipment that puts its own materials on the character, and puts the previous ones back when it is taken off. */
UCLASS()
class TESSELLARIS_API AKRSuitBase : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRSuitBase() { mEquipmentSlot = EEquipmentSlot::ES_BACK; }

protected:
	void WasEquipped_Implementation() override;
	void WasUnEquipped_Implementation() override;

	/** A mesh that lacks one of the slots is left as it is there. */
	UPROPERTY( EditDefaultsOnly, Category = "Suit" )
	TArray<FMaterialAndSlotName> mSuitMeshMaterials;

private:
	/** What the character had in those slots before, while the suit is worn. */
	UPROPERTY( Transient )
	TArray<FMaterialAndSlotName> mSwappedOutMeshMaterials;
};
