/*
 * Stores a building's swatch, skin and power state and brings them onto its meshes. A change is
 * first merged into the building's own data and initialized against the game state, then applied:
 * the skin if needed, then the primitive data and the mesh proxies. Servers mark the changed
 * properties dirty for replication, and clients go through the same apply step when the data
 * arrives. A lightweight temporary takes another way, copying paint back to its lightweight
 * instance.
 */
#include "Buildables/KRBuildable.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Rendering/KRProductionIndicatorInstanceComponent.h"

namespace
{
	/** Returns the mesh proxies that show the building's customization. A production indicator has colours of its own. */
	TInlineComponentArray<UKRColoredInstanceMeshProxy*> GetCustomizedMeshProxies( const AKRBuildable& buildable )
	{
		TInlineComponentArray<UKRColoredInstanceMeshProxy*> Proxies( &buildable );
		Proxies.RemoveAll( []( const UKRColoredInstanceMeshProxy* proxy ) { return proxy->IsA<UKRProductionIndicatorInstanceComponent>(); } );
		return Proxies;
	}
}

// Picks the swatch before Initialize, so that the data is prepared with it. A swatch that is
// already set, for example by a save or a recipe, is kept.
void AKRBuildable::InitializeCustomization()
{
	if( !mCustomizationData.HasSwatch() )
	{
		mCustomizationData.SwatchDesc = GetDefaultSwatchCustomizationOverride( this );
	}
	mCustomizationData.Initialize( AKRGameState::Get( GetWorld() ) );
	// Makes the next apply go through the skin step even if the skin is the same as the one last
	// applied.
	mCustomizationData.NeedsSkinUpdate = true;
	MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildable, mCustomizationData, this );
}

void AKRBuildable::SetCustomizationData_Native( const FFactoryCustomizationData& customizationData, bool replaceAll )
{
	// Remembered so that the slot is marked for replication only when it really changes.
	const uint8 OldColorSlot = mColorSlot;
	SetCustomizationDataLightweightNoApply( customizationData, replaceAll );
	if( mColorSlot != OldColorSlot )
	{
		MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildable, mColorSlot, this );
	}
	MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildable, mCustomizationData, this );

	// Comes after the data is stored, as it shows the building's own copy and not the argument,
	// which may hold just a part.
	ApplyOwnCustomizationData();

	if( IsValid( mBlueprintDesigner ) )
	{
		mBlueprintDesigner->OnBuildableChangedInsideDesigner( this );
	}
	// An ordinary building sends its new look soon. A temporary's paint has to be copied to its
	// instance instead, and only the server does that for paint from the build gun.
	if( !mIsLightweightTemporary )
	{
		ForceNetUpdate();
	}
	else if( mIsPaintedByBuildGun && HasAuthority() )
	{
		if( AKRLightweightBuildableSubsystem* const Lightweights = AKRLightweightBuildableSubsystem::Get( GetWorld() ) )
		{
			Lightweights->CopyCustomizationDataFromTemporaryToInstance( this );
		}
	}
}

// Changes the data without touching meshes or marking anything for replication;
// SetCustomizationData_Native adds both.
void AKRBuildable::SetCustomizationDataLightweightNoApply( const FFactoryCustomizationData& customizationData, bool replaceAll )
{
	if( replaceAll )
	{
		mCustomizationData = customizationData;
	}
	else
	{
		mCustomizationData.InlineCombine( customizationData );
	}
	mCustomizationData.Initialize( AKRGameState::Get( GetWorld() ) );

	const int32 SwatchID = UKRBlueprintFunctionLibrary::GetIDForCustomizationDesc( customizationData.SwatchDesc );
	// The slot is one byte with 0 as the fallback. An ID of 255 is kept, while 256 gives 0 instead
	// of wrapping round.
	mColorSlot = SwatchID > 0 && SwatchID <= MAX_uint8 ? uint8( SwatchID ) : 0;
}

// Shows the given data without storing it. The data must have been initialized, otherwise nothing
// is applied.
void AKRBuildable::ApplyCustomizationData_Native( const FFactoryCustomizationData& customizationData )
{
	if( !customizationData.IsInitialized() )
	{
		UE_LOG( LogGame, Warning,
			TEXT( "IKRColorInterface::ApplyCustomizationData was called with uninitialized customization data. Intialize prior to triggering this call!" ) );
		return;
	}

	// The skin goes first, because it takes the proxies out of their instance managers and back.
	// The data set afterwards then reaches them in their final place.
	if( customizationData.NeedsSkinUpdate )
	{
		ApplySkinData( customizationData.SkinDesc );
	}
	ApplyMeshPrimitiveData( customizationData );
	for( UKRColoredInstanceMeshProxy* const Proxy : GetCustomizedMeshProxies( *this ) )
	{
		Proxy->SetCustomizationData( customizationData );
	}
}

void AKRBuildable::ApplyOwnCustomizationData()
{
	// The server clears the flag before the customization is sent, so each machine compares with the skin that it applied last.
	mCustomizationData.NeedsSkinUpdate |= mCustomizationData.SkinDesc.Get() != mLastAppliedSkin.Get();
	ApplyCustomizationData_Native( mCustomizationData );
	// Cleared after use, so that a later change of colour alone does not swap the materials again.
	mCustomizationData.NeedsSkinUpdate = false;
}

void AKRBuildable::OnRep_CustomizationData()
{
	if( !HasAuthority() )
	{
		const AKRGameState* const GameState = AKRGameState::Get( GetWorld() );
		if( !GameState )
		{
			return; // BeginPlay applies the customization, and a client begins play only when its game state has arrived.
		}
		// The received data is initialized against the client's own game state, since
		// ApplyCustomizationData_Native refuses it otherwise.
		mCustomizationData.Initialize( GameState );
	}
	ApplyOwnCustomizationData();
	Native_OnMaterialInstancesUpdated();
}

// Tries the current swatch of the building's group, then the building's own default, then the
// subsystem's first swatch. Without a group or game state the first step is passed over, and null
// is returned if there is no subsystem either.
TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> AKRBuildable::GetDefaultSwatchCustomizationOverride( const UObject* worldContext ) const
{
	const AKRGameState* const GameState = mSwatchGroup ? AKRGameState::Get( worldContext ) : nullptr;
	if( UClass* const GroupSwatch = GameState ? GameState->GetCurrentSwatchForSwatchGroup( mSwatchGroup ).Get() : nullptr )
	{
		return GroupSwatch;
	}
	if( mDefaultSwatchCustomizationOverride )
	{
		return mDefaultSwatchCustomizationOverride;
	}
	const AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( worldContext );
	return Subsystem ? Subsystem->GetFirstSwatch().Get() : nullptr;
}

void AKRBuildable::ApplySkinData( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin )
{
	// Recorded before the early returns, so a skin that this building lacks is not tried again,
	// with its warning, at each later apply.
	mLastAppliedSkin = skin;
	const UKRFactorySkinActorData* const Skins = mFactorySkinClass.GetDefaultObject();
	if( !Skins )
	{
		return;
	}

	const FFactorySkinComponentGroup* const SkinData = skin ? Skins->mSkinToComponentGroupData.Find( skin ) : nullptr;
	// A null skin is a valid request for the default look; only a named skin without an entry is
	// refused, and the present materials then stay.
	if( skin && !SkinData )
	{
		UE_LOG( LogGame, Warning, TEXT( "Failed to apply skin desc: %s NOT FOUND in buildable %s" ), *skin->GetPathName(), *GetFullName() );
		return;
	}

	// A proxy's instance manager is chosen by its materials, so the proxies leave their managers while the materials change.
	const TInlineComponentArray<UKRColoredInstanceMeshProxy*> Proxies( this );
	for( UKRColoredInstanceMeshProxy* const Proxy : Proxies )
	{
		Proxy->SetInstanced( false );
		Proxy->mInstanceManager = nullptr; // The proxy of a hidden building would keep it, and return to the old materials when it is shown.
	}

	TArray<UMeshComponent*> Meshes;
	GetComponents( Meshes );
	// Without a skin, the materials gathered from the class are put back, which undoes the
	// previous skin.
	UKRBlueprintFunctionLibrary::ApplySkinDataToMeshArray( Meshes, SkinData ? *SkinData : UKRFactorySkinActorData::GatherDefaultSkin( GetClass() ) );

	for( UKRColoredInstanceMeshProxy* const Proxy : Proxies )
	{
		Proxy->SetInstanced( true );
	}
	OnSkinCustomizationApplied( skin );
}

void AKRBuildable::OnSkinCustomizationApplied_Implementation( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin ) {}

void AKRBuildable::ApplyMeshPrimitiveData( const FFactoryCustomizationData& customizationData )
{
	UKRBlueprintFunctionLibrary::ApplyCustomizationPrimitiveData( this, customizationData, mCustomizationData.ColorSlot, nullptr, mIsLightweightTemporary );
}

void AKRBuildable::ApplyHasPowerCustomData()
{
	// The fraction is cut off before storing: an emissive power of 0.9 becomes 0 and 1.0 becomes
	// 1.
	mCustomizationData.HasPower = uint8( FMath::TruncToInt( GetEmissivePower() ) );
	mCustomizationData.UpdateHasPowerData();

	const float HasPower = mCustomizationData.HasPower;
	for( UMeshComponent* const Mesh : TInlineComponentArray<UMeshComponent*>( this ) )
	{
		if( Mesh->IsA<UKRProductionIndicatorInstanceComponent>() )
		{
			continue;
		}
		UKRColoredInstanceMeshProxy* const Proxy = Cast<UKRColoredInstanceMeshProxy>( Mesh );
		// An instanced proxy gets the value through SetHasPowerData alone. A plain mesh, or a
		// proxy that is not instanced, draws with its own primitive data and needs the value
		// there.
		if( !Proxy || !Proxy->IsInstanced() )
		{
			Mesh->SetCustomPrimitiveDataFloat( KRCustomDataIndex::HasPower, HasPower );
		}
		if( Proxy )
		{
			Proxy->SetHasPowerData( HasPower );
		}
	}
}
