/*
 * Ties a hotbar shortcut to a blueprint by its name. Only the name is replicated here; each
 * machine looks up the descriptor for itself and looks again when the name is set or the
 * subsystems become valid. Descriptor updates from the subsystem fill in a blueprint that becomes
 * known later. Icon, validity and active state depend on the descriptor, while execution and
 * comparison use the name.
 */
#include "Blueprints/KRBlueprintShortcut.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRBuildGun.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintShortcut )

void UKRBlueprintShortcut::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRBlueprintShortcut, mBlueprintName );
}

void UKRBlueprintShortcut::SetBlueprintName( const FString& blueprintName, bool silent )
{
	// The name comes first, because the lookup that follows reads it.
	mBlueprintName = blueprintName;
	UpdateBlueprintDescriptor();
	NotifyValueSet( silent );
}

void UKRBlueprintShortcut::UpdateBlueprintDescriptor()
{
	const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	// Null if the name is unknown at this time. The shortcut then counts as invalid and shows no
	// icon until an update brings the descriptor.
	mBlueprintDescriptor = Blueprints ? Blueprints->FindBlueprintDescriptor( mBlueprintName ) : nullptr;
	NotifyShortcutChanged();
}

void UKRBlueprintShortcut::OnClientSubsystemsValid()
{
	Super::OnClientSubsystemsValid();
	if( AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() ) )
	{
		// The unique form keeps a repeated call from binding the handler twice.
		Blueprints->OnBlueprintDescriptorUpdated.AddUniqueDynamic( this, &UKRBlueprintShortcut::OnBlueprintDescriptorUpdated );
	}
	// Looks once by hand after binding, since a descriptor that is known already need not be
	// announced again.
	UpdateBlueprintDescriptor();
}

void UKRBlueprintShortcut::OnBlueprintDescriptorUpdated( UKRBlueprintDescriptor* descriptor )
{
	// The event is raised for other blueprints too, so the name decides whether this shortcut is
	// concerned.
	if( descriptor && descriptor->HasName( mBlueprintName ) )
	{
		mBlueprintDescriptor = descriptor;
		NotifyShortcutChanged();
	}
}

void UKRBlueprintShortcut::DestroyShortcut_Implementation()
{
	Super::DestroyShortcut_Implementation();
	if( AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() ) )
	{
		// Undoes the binding made in OnClientSubsystemsValid, so that a destroyed shortcut gets no
		// more updates.
		Blueprints->OnBlueprintDescriptorUpdated.RemoveAll( this );
	}
}

void UKRBlueprintShortcut::Execute_Implementation( AKRPlayerController* playerController )
{
	if( AKRCharacterPlayer* const Character = GetValidPlayerCharacter( playerController ) )
	{
		Character->HotKeyBlueprint( mBlueprintName );
	}
}

bool UKRBlueprintShortcut::IsValidShortcut_Implementation( AKRPlayerController* playerController ) const { return IsValid( mBlueprintDescriptor ); }

bool UKRBlueprintShortcut::IsActive_Implementation( AKRPlayerController* playerController ) const
{
	const AKRBuildGun* const BuildGun = GetBuildGun( playerController );
	return mBlueprintDescriptor && BuildGun && BuildGun->IsBlueprintDescriptorActive( mBlueprintDescriptor );
}

UTexture2D* UKRBlueprintShortcut::GetDisplayImage_Implementation() const
{
	return IsValid( mBlueprintDescriptor ) ? mBlueprintDescriptor->GetSmallIconFromInstance() : nullptr;
}

bool UKRBlueprintShortcut::IsSame_Implementation( UKRHotbarShortcut* other ) const
{
	// The base comparison must come first: CastChecked halts the program when the object is of
	// another class.
	return Super::IsSame_Implementation( other ) && CastChecked<UKRBlueprintShortcut>( other )->mBlueprintName == mBlueprintName;
}

FString UKRBlueprintShortcut::DescribeShortcut_Implementation() const { return FString::Printf( TEXT( "Blueprint '%s'" ), *mBlueprintName ); }
