/*
 * Links pipe connections in pairs and moves whole items in and out of the fluid boxes of a pipe
 * network. The base class holds the link, which SetConnection writes on both ends under authority;
 * the derived class adds the network id and the fluid type. Factory_PushPipeOutput and
 * Factory_PullPipeInput first choose which end of the link does the transfer, then the internal
 * methods check network and fluid and limit the amount by the time passed. Cutting a link marks
 * the network for a full rebuild while its id can still be looked up.
 */
#include "Pipes/KRPipeConnectionComponent.h"

#include "Engine/World.h"
#include "Factory/KRFactorySettings.h"
#include "Hologram/KRHologram.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGlobalSettings.h"
#include "KRLogCategories.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionFactory.h"
#include "Pipes/KRPipeNetwork.h"
#include "Pipes/KRPipeSubsystem.h"
#include "Resources/KRFluidForm.h"
#include "Resources/KRItemDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeConnectionComponent )

UKRPipeConnectionComponentBase::UKRPipeConnectionComponentBase()
{
	SetIsReplicatedByDefault( true );
	// mConnectedComponent replicates as a reference to another component, which needs a component
	// that can be named over the network.
	SetNetAddressable();
}

void UKRPipeConnectionComponentBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	FDoRepLifetimeParams Pushed;
	// A push-based property is sent after it has been marked dirty, so a server write without
	// MARK_PROPERTY_DIRTY_FROM_NAME may not reach clients.
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( UKRPipeConnectionComponentBase, mConnectedComponent, Pushed );
}

void UKRPipeConnectionComponentBase::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// Other end reasons, such as unloading a level or quitting, do not cut the link here. If
	// OnComponentDestroyed follows, ClearConnection finds no partner and does nothing more.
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

void UKRPipeConnectionComponentBase::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	// Only a damaged save has links that the other side does not know. Two networks would take a member that both lead to from each other for ever.
	if( IsConnected() && ( mConnectedComponent == this || mConnectedComponent->mConnectedComponent != this ) )
	{
		// Only this side is reset, because the other component may have a sound link to a third
		// one.
		SetPartner( nullptr );
	}
}

// Links two free components, and both ends are written or neither is. A component that already has
// a partner is refused rather than relinked, so call ClearConnection first.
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
		SetPartner( toComponent );
		toComponent->SetPartner( this );
	}
}

void UKRPipeConnectionComponentBase::ClearConnection()
{
	if( OwnerHasAuthority() && IsConnected() )
	{
		// The partner goes first: once this side is reset, there is no pointer left to reach it
		// by.
		mConnectedComponent->SetPartner( nullptr );
		SetPartner( nullptr );
	}
}

void UKRPipeConnectionComponentBase::SetPartner( UKRPipeConnectionComponentBase* partner )
{
	mConnectedComponent = partner;
	MARK_PROPERTY_DIRTY_FROM_NAME( UKRPipeConnectionComponentBase, mConnectedComponent, this );
	// A dormant owner sends no property changes, so the dirty mark alone would not be enough.
	FlushOwnerNetDormancy();
}

// The test is not symmetric: this side must be PCT_ANY, while the other may be anything but
// PCT_SNAP_ONLY. A PCT_ANY connection can therefore connect to a PCT_PRODUCER, but the same pair
// asked from the producer's side gives false.
bool UKRPipeConnectionComponentBase::CanConnectTo( const UKRPipeConnectionComponentBase* other ) const
{
	return CanSnapTo( other ) && !other->IsConnected() && mPipeConnectionType == EPipeConnectionType::PCT_ANY
		&& other->mPipeConnectionType != EPipeConnectionType::PCT_SNAP_ONLY;
}

void UKRPipeConnectionComponent::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	FDoRepLifetimeParams Pushed;
	Pushed.bIsPushBased = true;
	DOREPLIFETIME_WITH_PARAMS_FAST( UKRPipeConnectionComponent, mPipeNetworkID, Pushed );
	DOREPLIFETIME_WITH_PARAMS_FAST( UKRPipeConnectionComponent, mFluidDescriptor, Pushed );
}

void UKRPipeConnectionComponent::BeginPlay()
{
	Super::BeginPlay();

	const UKRFactorySettings* const Settings = UKRGlobalSettings::GetFactorySettingsCDO();
	mFluidToInventoryStackRate = Settings->mFluidToInventoryStackRate;
	mInventoryStackToFluidRate = Settings->mInventoryStackToFluidRate;
	// Stays null if the owner is not a fluid integrant, and the internal transfer methods then
	// move nothing. UKRPipeConnectionFactory puts itself here instead.
	mFluidIntegrant = Cast<IKRFluidIntegrantInterface>( GetOwner() );
}

// Everything that needs the link or the network id runs before the base method cuts the link. The
// port that is told is the partner at the other end, not this component.
void UKRPipeConnectionComponent::ClearConnection()
{
	if( UKRPipeConnectionFactory* const Port = IsConnected() ? Cast<UKRPipeConnectionFactory>( GetConnection() ) : nullptr )
	{
		Port->OnDisconnectedFrom();
	}
	// No fluid may flow through a dismantled building while it dissolves. A closed world may have lost its networks.
	UWorld* const World = IsConnected() && OwnerHasAuthority() ? GetWorld() : nullptr;
	AKRPipeSubsystem* const Subsystem = World && !World->bIsTearingDown ? AKRPipeSubsystem::Get( World ) : nullptr;
	if( AKRPipeNetwork* const Network = Subsystem ? Subsystem->FindPipeNetwork( mPipeNetworkID ) : nullptr )
	{
		Network->MarkForFullRebuild();
	}
	Super::ClearConnection();
}

bool UKRPipeConnectionComponent::CheckCompatibility( UKRPipeConnectionComponentBase* other, AKRHologram* hologram ) const
{
	if( !CanSnapTo( other ) )
	{
		return false;
	}
	const UKRPipeConnectionComponent* const Other = CastChecked<UKRPipeConnectionComponent>( other );
	const bool IsSnapOnly = mPipeConnectionType == EPipeConnectionType::PCT_SNAP_ONLY || Other->mPipeConnectionType == EPipeConnectionType::PCT_SNAP_ONLY;
	// An end without a fluid takes the type of the other, so only two different known fluids are a
	// mismatch. Snap-only ends skip the fluid test.
	if( IsSnapOnly || !mFluidDescriptor || !Other->mFluidDescriptor || mFluidDescriptor == Other->mFluidDescriptor )
	{
		return true;
	}
	hologram->AddConstructDisqualifier( UKRCDPipeFluidTypeMismatch::StaticClass() );
	return false;
}

void UKRPipeConnectionComponent::SetPipeNetworkID( int32 networkID )
{
	// Writing an unchanged id would wake the owner from dormancy for nothing, and network changes
	// write the ids of whole member lists.
	if( mPipeNetworkID != networkID )
	{
		mPipeNetworkID = networkID;
		MARK_PROPERTY_DIRTY_FROM_NAME( UKRPipeConnectionComponent, mPipeNetworkID, this );
		FlushOwnerNetDormancy();
	}
}

void UKRPipeConnectionComponent::SetFluidDescriptor( TSubclassOf<UKRItemDescriptor> fluidDescriptor )
{
	if( mFluidDescriptor != fluidDescriptor )
	{
		mFluidDescriptor = fluidDescriptor;
		MARK_PROPERTY_DIRTY_FROM_NAME( UKRPipeConnectionComponent, mFluidDescriptor, this );
		FlushOwnerNetDormancy();
	}
	if( OwnerHasAuthority() )
	{
		// The engine does not run a rep notify for a C++ write on the server, so it is called by
		// hand. This happens even when the fluid is unchanged.
		OnRep_FluidDescriptor();
	}
}

void UKRPipeConnectionComponent::OnRep_FluidDescriptor()
{
	if( mFluidIntegrant )
	{
		mFluidIntegrant->OnFluidDescriptorSet();
	}
}

// Returns how many items of the stack were taken. A plain producer connection passes the call to
// its partner. The partner has a different role and so chooses itself, which ends the forwarding
// after one step.
int32 UKRPipeConnectionComponent::Factory_PushPipeOutput( float dt, const FInventoryStack& stack )
{
	check( mPipeConnectionType != EPipeConnectionType::PCT_CONSUMER );
	UKRPipeConnectionComponent* const Receiver = FindTransferConnection( EPipeConnectionType::PCT_PRODUCER );
	if( Receiver == this )
	{
		return Factory_Internal_PushPipeOutput( dt, stack );
	}
	return Receiver ? Receiver->Factory_PushPipeOutput( dt, stack ) : 0;
}

bool UKRPipeConnectionComponent::Factory_PullPipeInput( float dt, FInventoryStack& out_stack, TSubclassOf<UKRItemDescriptor> type, int32 maxQuantity )
{
	check( mPipeConnectionType != EPipeConnectionType::PCT_PRODUCER );
	UKRPipeConnectionComponent* const Giver = FindTransferConnection( EPipeConnectionType::PCT_CONSUMER );
	if( Giver == this )
	{
		return Factory_Internal_PullPipeInput( dt, out_stack, type, maxQuantity );
	}
	return Giver && Giver->Factory_PullPipeInput( dt, out_stack, type, maxQuantity );
}

// Returns the end of the link that does the transfer, or null if there is none. The role is the
// one that cannot serve the call itself: PCT_PRODUCER for a push, PCT_CONSUMER for a pull. Factory
// ports have their own fluid box and always serve themselves.
UKRPipeConnectionComponent* UKRPipeConnectionComponent::FindTransferConnection( EPipeConnectionType role )
{
	if( mPipeConnectionType != role || IsA<UKRPipeConnectionFactory>() )
	{
		return this;
	}
	UKRPipeConnectionComponent* const Partner = IsConnected() ? GetPipeConnection() : nullptr;
	return Partner && Partner->mPipeConnectionType != role ? Partner : nullptr;
}

int32 UKRPipeConnectionComponent::Factory_Internal_PushPipeOutput( float dt, const FInventoryStack& stack )
{
	const TSubclassOf<UKRItemDescriptor> Fluid = stack.Item.ItemClass;
	if( mPipeNetworkID == INDEX_NONE || !mFluidIntegrant || !Fluid )
	{
		return 0;
	}
	if( !IsFluidItem( Fluid ) )
	{
		return 0;
	}
	if( !mFluidDescriptor )
	{
		AKRPipeSubsystem* const Subsystem = AKRPipeSubsystem::Get( GetWorld() );
		check( Subsystem );
		// The first push into a network without a fluid only proposes the type and delivers
		// nothing. Items are taken by later pushes, once the network has handed the fluid to its
		// connections.
		Subsystem->TrySetNetworkFluidDescriptor( mPipeNetworkID, Fluid );
		return 0;
	}
	if( Fluid != mFluidDescriptor )
	{
		return 0;
	}
	// Transfer time is counted only for a push that got this far. Allowance beyond stack.NumItems
	// is spent too and does not carry over.
	return mFluidIntegrant->GetFluidBox()->AddItems_Threadsafe( FMath::Min( AdvanceTransferTime( dt, mInventoryStackToFluidRate ), stack.NumItems ) );
}

bool UKRPipeConnectionComponent::Factory_Internal_PullPipeInput( float dt, FInventoryStack& out_stack, TSubclassOf<UKRItemDescriptor> type, int32 maxQuantity )
{
	if( mPipeNetworkID == INDEX_NONE || !mFluidIntegrant || !mFluidDescriptor || ( type && type != mFluidDescriptor ) )
	{
		return false;
	}
	FFluidBox& Box = *mFluidIntegrant->GetFluidBox();
	// Less than one item's worth of fluid cannot be taken out. Returning before
	// AdvanceTransferTime means that no time builds up while the box is this empty.
	if( Box.GetContent_Threadsafe() * FFluidBox::ItemsPerVolume < 1.f )
	{
		return false;
	}
	const int32 NumAllowed = AdvanceTransferTime( dt, mFluidToInventoryStackRate );
	if( NumAllowed == 0 )
	{
		return false;
	}
	// A maxQuantity of -1 asks for a single item, even if the elapsed time allows more.
	out_stack = FInventoryStack( Box.RemoveItems_Threadsafe( FMath::Min( NumAllowed, maxQuantity == -1 ? 1 : maxQuantity ) ), mFluidDescriptor );
	return true;
}

int32 UKRPipeConnectionComponent::AdvanceTransferTime( float dt, int32 itemsPerSecond )
{
	mPendingTransferTime += dt;
	const float Amount = mPendingTransferTime * itemsPerSecond;
	if( Amount <= 1.f )
	{
		return 0;
	}
	const int32 NumItems = FMath::FloorToInt( Amount );
	mPendingTransferTime = ( Amount - NumItems ) / itemsPerSecond;
	return NumItems;
}
