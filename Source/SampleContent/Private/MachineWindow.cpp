#include "MachineWindow.h"

#include "Player/KRPlayerController.h"
#include "UI/KRGameUI.h"
#include "WindowCalls.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( MachineWindow )

UWindowCalls* UMachineWindow::GetCalls() const
{
	const AKRPlayerController* const Player = GetOwningPlayer<AKRPlayerController>();
	return Player ? Player->GetRemoteCallObjectOfClass<UWindowCalls>() : nullptr;
}

void UMachineWindow::NativeConstruct()
{
	Super::NativeConstruct();
	mIsInUse = false;
	if( UWindowCalls* const Calls = GetCalls() )
	{
		Calls->Server_BeginUse( Cast<AActor>( mInteractObject ) );
	}
}

void UMachineWindow::NativeDestruct()
{
	UWindowCalls* const Calls = GetCalls();
	if( Calls && ( !Calls->GetUsedActor() || Calls->GetUsedActor() == mInteractObject ) )
	{
		Calls->Server_EndUse();
	}
	Super::NativeDestruct();
}

void UMachineWindow::NativeTick( const FGeometry& geometry, float deltaTime )
{
	Super::NativeTick( geometry, deltaTime );
	const UWindowCalls* const Calls = GetCalls();
	const bool IsUsed = Calls && mInteractObject && Calls->GetUsedActor() == mInteractObject;
	if( mIsInUse && !IsUsed )
	{
		Close();
	}
	mIsInUse = IsUsed;
}

FEventReply UMachineWindow::OnUseKey()
{
	Close();
	return FEventReply( true );
}

void UMachineWindow::Close()
{
	const AKRPlayerController* const Player = GetOwningPlayer<AKRPlayerController>();
	if( UKRGameUI* const GameUI = Player ? Player->GetGameUI() : nullptr )
	{
		GameUI->PopWidget( this );
	}
}
