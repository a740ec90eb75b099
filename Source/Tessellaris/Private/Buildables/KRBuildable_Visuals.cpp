#include "Buildables/KRBuildable.h"

#include "AbstractInstanceManager.h"
#include "HAL/IConsoleManager.h"
#include "Net/Core/PushModel/PushModel.h"

void AKRBuildable::InitializeCustomization()
{
	if( !mCustomizationData.HasSwatch() )
	{
		mCustomizationData.SwatchDesc = GetDefaultSwatchCustomizationOverride( this );
	}
	// TODO(Factory): build the material parameters with FFactoryCustomizationData::Initialize.
	mCustomizationData.NeedsSkinUpdate = true;
	MARK_PROPERTY_DIRTY_FROM_NAME( AKRBuildable, mCustomizationData, this );
}

TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> AKRBuildable::GetDefaultSwatchCustomizationOverride( const UObject* worldContext ) const
{
	// TODO(Factory): the game state's swatch for mSwatchGroup comes first, and the first swatch of the collection last.
	return mDefaultSwatchCustomizationOverride;
}

void AKRBuildable::OnRep_CustomizationData()
{
	// TODO(Factory): initialize the record on clients, and apply it to the meshes.
	Native_OnMaterialInstancesUpdated();
}

void AKRBuildable::OnSkinCustomizationApplied_Implementation( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin ) {}

bool AKRBuildable::DoesContainLightweightInstances_Native() const
{
	// TODO(Factory): a building with valid legs contains instances too, and SetupInstances_Native creates them.
	return mCanContainLightweightInstances && mInstanceDataCDO;
}

bool AKRBuildable::ManagedByLightweightBuildableSubsystem() const
{
	static const IConsoleVariable* const IsAllowed = IConsoleManager::Get().FindConsoleVariable( TEXT( "KR.AllowLightweightManagement" ) );
	return mManagedByLightweightBuildableSubsystem && IsAllowed->GetBool();
}

TArray<FInstanceData> AKRBuildable::GetActorLightweightInstanceData_Implementation() const
{
	return mInstanceDataCDO ? mInstanceDataCDO->GetInstanceData() : TArray<FInstanceData>();
}

void AKRBuildable::SetupInstances_Implementation( bool bInitializeHidden ) { SetupInstances_Native( bInitializeHidden ); }

void AKRBuildable::RemoveInstances_Implementation() { RemoveInstances_Native(); }

void AKRBuildable::SetupInstances_Native( bool bInitializeHidden )
{
	if( !DoesContainLightweightInstances_Native() || mIsDismantled )
	{
		return;
	}
	if( mInstanceDataCDO )
	{
		AAbstractInstanceManager::SetInstancedStatic( this, GetActorTransform(), mInstanceDataCDO, mInstanceHandles, bInitializeHidden );
		return;
	}
	for( const FInstanceData& Instance : IAbstractInstanceInterface::Execute_GetActorLightweightInstanceData( this ) )
	{
		FInstanceHandle* Handle = nullptr;
		AAbstractInstanceManager::SetInstanceFromDataStatic( this, GetActorTransform(), Instance, Handle, bInitializeHidden );
		if( Handle )
		{
			mInstanceHandles.Add( Handle );
		}
	}
}

void AKRBuildable::RemoveInstances_Native()
{
	if( DoesContainLightweightInstances_Native() && !mInstanceHandles.IsEmpty() )
	{
		AAbstractInstanceManager::RemoveInstances( this, mInstanceHandles );
	}
}

void AKRBuildable::PlayConstructSound_Implementation()
{
	// TODO(Factory): post GetRandomConstructionSound of the factory settings on the actor.
}

void AKRBuildable::PlayDismantleSound_Implementation()
{
	// TODO(Factory): post GetRandomDismantleSound of the factory settings on the actor.
}

void AKRBuildable::GetAlienOverClockingSourceMesh_Implementation( UStaticMesh*& out_mesh, FTransform& out_transform ) const
{
	out_mesh = nullptr;
	out_transform = FTransform::Identity;
}
