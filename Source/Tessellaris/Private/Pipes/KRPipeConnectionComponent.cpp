#include "Pipes/KRPipeConnectionComponent.h"

#include "Inventory/KRInventoryComponent.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeConnectionComponent )

UKRPipeConnectionComponentBase::UKRPipeConnectionComponentBase()
{
	SetIsReplicatedByDefault( true );
	SetNetAddressable();
}

void UKRPipeConnectionComponentBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRPipeConnectionComponentBase, mConnectedComponent );
}

void UKRPipeConnectionComponentBase::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( endPlayReason == EEndPlayReason::Destroyed )
	{
		ClearConnection();
	}
	Super::EndPlay( endPlayReason );
}

void UKRPipeConnectionComponentBase::OnComponentDestroyed( bool isDestroyingHierarchy )
{
	ClearConnection();
	Super::OnComponentDestroyed( isDestroyingHierarchy );
}

void UKRPipeConnectionComponentBase::SetConnection( UKRPipeConnectionComponentBase* toComponent )
{
	if( !OwnerHasAuthority() )
	{
		return;
	}
	if( !toComponent )
	{
		UE_LOG( LogGame, Error, TEXT( "Attempt to connection pipe component '%s' to None!" ), *GetFullName() );
	}
	else if( toComponent == this )
	{
		UE_LOG( LogGame, Error, TEXT( "Attempt to connection pipe component '%s' to itself!" ), *GetFullName() );
	}
	else if( IsConnected() || toComponent->IsConnected() )
	{
		UE_LOG( LogGame, Error, TEXT( "Failed to connect pipe components '%s' and '%s' as one of them is already connected!" ), *GetFullName(),
			*toComponent->GetFullName() );
	}
	else if( CheckSameBlueprintDesigner( *toComponent ) )
	{
		mConnectedComponent = toComponent;
		FlushOwnerNetDormancy();
		toComponent->mConnectedComponent = this;
		toComponent->FlushOwnerNetDormancy();
	}
}

void UKRPipeConnectionComponentBase::ClearConnection()
{
	if( OwnerHasAuthority() && IsConnected() )
	{
		UKRPipeConnectionComponentBase* const Partner = mConnectedComponent;
		Partner->mConnectedComponent = nullptr;
		Partner->FlushOwnerNetDormancy();
		mConnectedComponent = nullptr;
		FlushOwnerNetDormancy();
	}
}

bool UKRPipeConnectionComponentBase::CanConnectTo( const UKRPipeConnectionComponentBase* other ) const
{
	return CanSnapTo( other ) && !other->IsConnected() && mPipeConnectionType == EPipeConnectionType::PCT_ANY
		&& other->mPipeConnectionType != EPipeConnectionType::PCT_SNAP_ONLY;
}

void UKRPipeConnectionComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRPipeConnectionComponent, mPipeNetworkID );
}
