/*
 * Dresses the wearer's 1P and 3P meshes in the suit's materials on equipping and puts the former
 * ones back on unequipping. Equipping records what each named slot shows at that moment, so the
 * two calls have to alternate: a second equip in a row would record the suit's own materials.
 */
#include "Equipment/KRSuitBase.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Materials/MaterialInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSuitBase )

static void SetSuitMaterials( const AKRCharacterPlayer& character, const TArray<FMaterialAndSlotName>& materials )
{
	for( const FMaterialAndSlotName& Entry : materials )
	{
		character.GetMesh1P()->SetMaterialByName( Entry.SlotName, Entry.Material );
		character.GetMesh3P()->SetMaterialByName( Entry.SlotName, Entry.Material3P );
	}
}

void AKRSuitBase::WasEquipped_Implementation()
{
	Super::WasEquipped_Implementation();
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( !Character )
	{
		return;
	}
	// The copy supplies the slot names. Both materials of each entry are then overwritten with
	// what the meshes show, which must happen before SetSuitMaterials replaces them.
	mSwappedOutMeshMaterials = mSuitMeshMaterials;
	for( FMaterialAndSlotName& Entry : mSwappedOutMeshMaterials )
	{
		const auto GetCurrent = [ &Entry ]( const UMeshComponent* mesh ) { return mesh->GetMaterial( mesh->GetMaterialIndex( Entry.SlotName ) ); };
		Entry.Material = GetCurrent( Character->GetMesh1P() );
		Entry.Material3P = GetCurrent( Character->GetMesh3P() );
	}
	SetSuitMaterials( *Character, mSuitMeshMaterials );
}

void AKRSuitBase::WasUnEquipped_Implementation()
{
	Super::WasUnEquipped_Implementation();
	if( const AKRCharacterPlayer* const Character = GetInstigatorCharacter() )
	{
		SetSuitMaterials( *Character, mSwappedOutMeshMaterials );
		mSwappedOutMeshMaterials.Empty();
	}
}
