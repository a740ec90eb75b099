#pragma once

#include "Character/KRCameraMode.h"
#include "Equipment/KRFirstPersonMaterials.h"
#include "GameFramework/Actor.h"
#include "KREquipmentChild.generated.h"

class AKRCharacterPlayer;
class AKREquipment;

/** A second actor of a piece of equipment, at a socket of its own. Its parent spawns, equips, hides and destroys it. */
UCLASS()
class TESSELLARIS_API AKREquipmentChild : public AActor
{
	GENERATED_BODY()

public:
	AKREquipmentChild();

	void BeginPlay() override;

	virtual void Equip( AKRCharacterPlayer* character, AKREquipment* parentEquipment );
	virtual void UnEquip();

	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	void SetEquipmentVisibility( bool isVisible );
	UFUNCTION( BlueprintNativeEvent, Category = "Camera" )
	void OnCameraModeChanged( ECameraMode newCameraMode );
	/** Gives the meshes the materials for the camera mode. Does nothing on a dedicated server. */
	UFUNCTION( BlueprintCallable, Category = "Materials" )
	void UpdateMaterialsFromCameraMode();

	/** Returns the world transform of mAttachSocket on the root component. */
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	FTransform GetAttachSocketTransform() const;
	UFUNCTION( BlueprintPure, Category = "Equipment" )
	AKRCharacterPlayer* GetInstigatorCharacter() const;
	/** Returns ECM_None until the child has been equipped. */
	UFUNCTION( BlueprintPure, Category = "Camera" )
	ECameraMode GetInstigatorCameraMode() const;
	AKREquipment* GetParentEquipment() const { return mParentEquipment; }

protected:
	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	void OnEquip( AKRCharacterPlayer* character );
	UFUNCTION( BlueprintNativeEvent, Category = "Equipment" )
	void OnUnEquip();

	UPROPERTY( BlueprintReadOnly, Category = "Equipment" )
	TObjectPtr<AKREquipment> mParentEquipment;

	UPROPERTY( EditDefaultsOnly, Category = "Materials" )
	TMap<FName, FFirstPersonMaterialArray> mComponentNameToFirstPersonMaterials;

	/** The socket of the character's main mesh to which the child is attached. */
	UPROPERTY( EditDefaultsOnly, Category = "Equipment" )
	FName mAttachSocket;

private:
	void AttachToMainMesh( const AKRCharacterPlayer& character );

	/** The materials that the meshes had before they first got their first-person materials. */
	UPROPERTY( Transient )
	TMap<FName, FFirstPersonMaterialArray> mSwappedOutThirdPersonMaterials;
};
