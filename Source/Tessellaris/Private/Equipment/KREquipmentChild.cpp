/*
 * Handles a second actor that belongs to a piece of equipment and is shown on the same character.
 * The parent calls Equip, which stores the links, attaches the actor, unhides it and fits its
 * materials to the camera mode. A change of camera mode repeats the attachment and the materials.
 */
#include "Equipment/KREquipmentChild.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Equipment/KREquipment.h"
#include "Equipment/KRMainMeshAttachment.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREquipmentChild )

AKREquipmentChild::AKREquipmentChild()
{
	bReplicates = true;
	bNetUseOwnerRelevancy = true;
}

void AKREquipmentChild::BeginPlay()
{
	Super::BeginPlay();
	if( !GetInstigator() )
	{
		SetEquipmentVisibility( false );
	}
}

void AKREquipmentChild::Equip( AKRCharacterPlayer* character, AKREquipment* parentEquipment )
{
	check( character && parentEquipment );
	// The instigator must be set first, because UpdateMaterialsFromCameraMode returns without it
	// and reads the camera mode through it.
	SetInstigator( character );
	mParentEquipment = parentEquipment;
	AttachToMainMesh( *character );
	SetActorHiddenInGame( false );
	UpdateMaterialsFromCameraMode();
	OnEquip( character );
}

void AKREquipmentChild::UnEquip()
{
	// This only hides the actor. Instigator, parent and attachment stay until the next Equip sets
	// them again.
	SetActorHiddenInGame( true );
	OnUnEquip();
}

void AKREquipmentChild::AttachToMainMesh( const AKRCharacterPlayer& character ) { KRMainMesh::Attach( *this, character, mAttachSocket ); }

void AKREquipmentChild::OnEquip_Implementation( AKRCharacterPlayer* character ) {}

void AKREquipmentChild::OnUnEquip_Implementation() {}

void AKREquipmentChild::SetEquipmentVisibility_Implementation( bool isVisible ) { SetActorHiddenInGame( !isVisible ); }

void AKREquipmentChild::OnCameraModeChanged_Implementation( ECameraMode newCameraMode )
{
	if( const AKRCharacterPlayer* const Character = GetInstigatorCharacter() )
	{
		AttachToMainMesh( *Character );
		UpdateMaterialsFromCameraMode();
	}
}

void AKREquipmentChild::UpdateMaterialsFromCameraMode()
{
	// A dedicated server draws nothing, so it needs no material swap.
	if( !GetInstigator() || GetNetMode() == NM_DedicatedServer )
	{
		return;
	}
	const bool IsFirstPerson = GetInstigatorCameraMode() == ECameraMode::ECM_FirstPerson;
	for( UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>( this ) )
	{
		KRFirstPersonMaterials::Apply( *Mesh, IsFirstPerson, mComponentNameToFirstPersonMaterials, mSwappedOutThirdPersonMaterials );
	}
}

FTransform AKREquipmentChild::GetAttachSocketTransform() const
{
	// Without a root component the caller gets the identity transform, not a failure.
	return RootComponent ? RootComponent->GetSocketTransform( mAttachSocket ) : FTransform::Identity;
}

AKRCharacterPlayer* AKREquipmentChild::GetInstigatorCharacter() const { return Cast<AKRCharacterPlayer>( GetInstigator() ); }

ECameraMode AKREquipmentChild::GetInstigatorCameraMode() const
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	return Character ? Character->GetCameraMode() : ECameraMode::ECM_None;
}
