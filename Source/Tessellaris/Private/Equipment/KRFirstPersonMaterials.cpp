/*
 * Swaps a mesh's materials for first-person ones and back, matched by the mesh's name. The
 * replaced materials are kept in the caller's map.
 */
#include "Equipment/KRFirstPersonMaterials.h"

#include "Components/MeshComponent.h"
#include "Materials/MaterialInterface.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFirstPersonMaterials )

void KRFirstPersonMaterials::Apply(
	UMeshComponent& mesh, bool isFirstPerson, const TMap<FName, FFirstPersonMaterialArray>& firstPerson, TMap<FName, FFirstPersonMaterialArray>& swappedOut )
{
	const FFirstPersonMaterialArray* const Entry = firstPerson.Find( mesh.GetFName() );
	if( !Entry )
	{
		return;
	}
	const TArray<TObjectPtr<UMaterialInterface>>& Replacements = Entry->FirstPersonMaterials;
	TArray<TObjectPtr<UMaterialInterface>>& Originals = swappedOut.FindOrAdd( mesh.GetFName() ).FirstPersonMaterials;
	Originals.SetNum( FMath::Max( Originals.Num(), Replacements.Num() ) );
	for( int32 Slot = 0; Slot < Replacements.Num(); ++Slot )
	{
		// Saved only while the slot is empty. A second first-person call would otherwise record
		// the replacement as the original.
		if( !Originals[ Slot ] )
		{
			Originals[ Slot ] = mesh.GetMaterial( Slot );
		}
		mesh.SetMaterial( Slot, isFirstPerson ? Replacements[ Slot ] : Originals[ Slot ] );
	}
}
