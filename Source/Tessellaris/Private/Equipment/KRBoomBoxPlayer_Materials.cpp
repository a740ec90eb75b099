/*
 * Dresses the box in its tape cover and in first-person or third-person materials. A loaded cover
 * goes into two dynamic materials, one per view, and the tape slot shows the one that suits the
 * holder. The original materials are recorded by component name so that they can be put back
 * later. Swapping whole sets overwrites the tape slot, so both swap methods set it again
 * afterwards.
 */
#include "Components/MeshComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/Texture2D.h"
#include "Equipment/KRBoomBoxPlayer.h"
#include "GameFramework/Pawn.h"
#include "Materials/MaterialInstance.h"
#include "Materials/MaterialInstanceDynamic.h"

void AKRBoomBoxPlayer::LoadTapeTexture( TSubclassOf<UKRTapeData> tape )
{
	if( GetNetMode() == NM_DedicatedServer )
	{
		return; // Nobody sees the cover there.
	}
	FOnTapeTextureLoaded OnLoaded;
	OnLoaded.BindDynamic( this, &AKRBoomBoxPlayer::TapeTextureLoadedAsync );
	UKRTapeData::LoadTapeTexture( tape, OnLoaded );
}

// Loading goes through the same callback, so the next cover appears as soon as its texture
// arrives.
void AKRBoomBoxPlayer::SwitchToNextTapeTexture() { LoadTapeTexture( mNextTape ); }

// The class default object is asked because the live mesh may already carry a dynamic instance in
// this slot.
UMaterialInterface* AKRBoomBoxPlayer::GetDefaultTapeMaterial() const
{
	return GetClass()->GetDefaultObject<AKRBoomBoxPlayer>()->mMesh->GetMaterial( mTapeMaterialIndex );
}

void AKRBoomBoxPlayer::TapeTextureLoadedAsync( UTexture2D* texture )
{
	// Each instance is created once and reused for later tapes. A null texture leaves the previous
	// cover in place.
	if( UMaterialInterface* const Parent = GetDefaultTapeMaterial(); !mCachedMaterialInstance && Parent )
	{
		mCachedMaterialInstance = UMaterialInstanceDynamic::Create( Parent, this );
	}
	if( !mCachedMaterialInstance1p && mFirstPersonTapeMaterial )
	{
		mCachedMaterialInstance1p = UMaterialInstanceDynamic::Create( mFirstPersonTapeMaterial, this );
	}

	// Both get the cover, because the player on this machine may take the box over later.
	for( UMaterialInstanceDynamic* const Material : { mCachedMaterialInstance.Get(), mCachedMaterialInstance1p.Get() } )
	{
		if( texture && Material )
		{
			Material->SetTextureParameterValue( mTapeTextureParameter, texture );
		}
	}

	const APawn* const Holder = GetInstigator();
	const bool IsLocalHolder = IsValid( Holder ) && Holder->IsLocallyControlled();
	mMesh->SetMaterial( mTapeMaterialIndex, IsLocalHolder && mCachedMaterialInstance1p ? mCachedMaterialInstance1p : mCachedMaterialInstance );
}

// Materials are stored in slot order, empty ones included, so that the index still matches the
// slot when they are restored.
void AKRBoomBoxPlayer::RecordOriginalMaterials()
{
	if( GetNetMode() == NM_DedicatedServer )
	{
		return;
	}
	mOriginalMaterials.Reset();
	for( const UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>( this ) )
	{
		TArray<TObjectPtr<UMaterialInterface>>& Materials = mOriginalMaterials.Add( Mesh->GetFName() ).FirstPersonMaterials;
		for( UMaterialInterface* const Material : Mesh->GetMaterials() )
		{
			Materials.Add( Material );
		}
	}
}

// Meshes without an entry keep their materials, as do slots beyond the end of a shorter list.
void AKRBoomBoxPlayer::SetMaterialsOfMeshes( const TMap<FName, FFirstPersonMaterialArray>& materials )
{
	for( UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>( this ) )
	{
		if( const FFirstPersonMaterialArray* const Entry = materials.Find( Mesh->GetFName() ) )
		{
			for( int32 Slot = 0; Slot < Entry->FirstPersonMaterials.Num(); ++Slot )
			{
				Mesh->SetMaterial( Slot, Entry->FirstPersonMaterials[ Slot ] );
			}
		}
	}
}

void AKRBoomBoxPlayer::UpdateMaterialsFromCameraMode()
{
	const APawn* const Holder = GetInstigator();
	// Only the machine of the holding player switches; everyone else keeps seeing the third-person
	// look.
	if( GetNetMode() == NM_DedicatedServer || !IsValid( Holder ) || ( Holder->GetLocalRole() != ROLE_AutonomousProxy && !Holder->IsLocallyControlled() ) )
	{
		return;
	}
	SetMaterialsOfMeshes( mComponentNameToFirstPersonMaterials );
	if( mCachedMaterialInstance1p )
	{
		mMesh->SetMaterial( mTapeMaterialIndex, mCachedMaterialInstance1p );
	}
}

// There is no holder check here, so this also works after the instigator has been cleared.
void AKRBoomBoxPlayer::RestoreThirdPersonMaterials()
{
	SetMaterialsOfMeshes( mOriginalMaterials );
	if( mCachedMaterialInstance )
	{
		mMesh->SetMaterial( mTapeMaterialIndex, mCachedMaterialInstance );
	}
}
