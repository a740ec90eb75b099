#include "Rendering/KRColoredInstanceMeshProxy.h"

#include "Buildables/KRBuildable.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "HAL/IConsoleManager.h"
#include "KRBlueprintFunctionLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRColoredInstanceMeshProxy )

UKRColoredInstanceMeshProxy::UKRColoredInstanceMeshProxy() { WorldPositionOffsetDisableDistance = 5000; }

void UKRColoredInstanceMeshProxy::BeginPlay()
{
	Super::BeginPlay();
	if( !mInstanceManager )
	{
		InstantiateInternal();
	}
}

void UKRColoredInstanceMeshProxy::OnUnregister()
{
	RemoveInstance();
	Super::OnUnregister();
}

void UKRColoredInstanceMeshProxy::OnUpdateTransform( EUpdateTransformFlags updateTransformFlags, ETeleportType teleport )
{
	Super::OnUpdateTransform( updateTransformFlags, teleport );
	if( IsInstanced() && IsValid( mInstanceManager ) )
	{
		mInstanceManager->UpdateTransformForInstance( GetComponentTransform(), mInstanceHandle.HandleID );
	}
}

void UKRColoredInstanceMeshProxy::OnHiddenInGameChanged()
{
	Super::OnHiddenInGameChanged();
	SetInstanced( !bHiddenInGame && IsVisible() );
}

bool UKRColoredInstanceMeshProxy::ShouldBlockInstancing() const
{
	static const IConsoleVariable* const AllowDiffuseIndirect = IConsoleManager::Get().FindConsoleVariable( TEXT( "r.Lumen.DiffuseIndirect.Allow" ) );
	return mBlockInstancing || ( mBlockInstancingWithLumen && AllowDiffuseIndirect && AllowDiffuseIndirect->GetInt() == 1 );
}

void UKRColoredInstanceMeshProxy::SetInstanced( bool instanced )
{
	if( !GetOwner() )
	{
		return;
	}
	if( GetOwner()->IsHidden() || bHiddenInGame )
	{
		RemoveInstance();
	}
	else if( !instanced )
	{
		RemoveInstance();
		mInstanceManager = nullptr;
		SetVisibility( true );
	}
	else if( !IsInstanced() )
	{
		InstantiateInternal();
	}
}

void UKRColoredInstanceMeshProxy::InstantiateInternal()
{
	// Unregistering is what takes the handle back from the manager, so an unregistered proxy must not hand it out.
	if( ShouldBlockInstancing() || !IsRegistered() )
	{
		return;
	}
	if( !mInstanceManager )
	{
		AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetWorld() );
		mInstanceManager = Subsystem ? Subsystem->GetColoredInstanceManager( this ) : nullptr;
	}
	if( mInstanceManager )
	{
		mInstanceManager->AddInstance( GetComponentTransform(), mInstanceHandle, FindColorIndex(), mNumCustomDataFloats );
		SetVisibility( false );
	}
}

void UKRColoredInstanceMeshProxy::RemoveInstance()
{
	if( IsInstanced() )
	{
		mInstanceManager->RemoveInstance( mInstanceHandle );
	}
}

uint8 UKRColoredInstanceMeshProxy::FindColorIndex() const
{
	if( mBlockColoring )
	{
		return UKRColoredInstanceManager::NoColorSlot;
	}
	AKRBuildable* const Buildable = Cast<AKRBuildable>( GetOwner() );
	UClass* const Swatch = Buildable ? Buildable->GetCustomizationData_Native().SwatchDesc.Get() : nullptr;
	return Swatch ? uint8( UKRBlueprintFunctionLibrary::GetIDForCustomizationDesc( Swatch ) ) : 0;
}

void UKRColoredInstanceMeshProxy::SetCustomizationData( const FFactoryCustomizationData& data )
{
	mInstanceHandle.ColorIndex = data.ColorSlot;
	mInstanceHandle.StoreCustomData( data.Data );
	if( IsInstanced() )
	{
		mInstanceManager->UpdateColorForInstanceFromDataArray( mInstanceHandle );
	}
}

void UKRColoredInstanceMeshProxy::SetCustomDataFloat( int32 index, float value )
{
	SetCustomPrimitiveDataFloat( index, value );

	TArray<float>& Data = mInstanceHandle.CustomData;
	Data.SetNumZeroed( FMath::Max( Data.Num(), index + 1 ) );
	Data[ index ] = value;
	if( IsInstanced() )
	{
		mInstanceManager->UpdateColorForInstanceFromDataArray( mInstanceHandle );
	}
}

void UKRColoredInstanceMeshProxy::SetHasPowerData( float hasPower )
{
	if( IsInstanced() )
	{
		mInstanceManager->SetHasPowerData( hasPower, mInstanceHandle );
	}
}

void UKRColoredInstanceMeshProxy::SetUserDefinedData( const TArray<float>& data )
{
	if( IsInstanced() )
	{
		mInstanceManager->SetUserDefinedData( data, mInstanceHandle );
	}
}
