/*
 * Points its holder to the nearest actor of a chosen kind, through beeps and a small screen. The
 * server holds the choice and searches on a timer; both the kind and the found actor replicate,
 * while each machine works out distance and angle from its own view of the holder. Those two
 * values set the beep delay and the material parameters of the screen. The screen is a render
 * target inside a dynamic material, and the two are built and destroyed together. Changing the
 * kind goes through a server call, which searches again at once and plays the cycle animation
 * everywhere.
 */
#include "Equipment/KRObjectScanner.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "DrawDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Engine/CanvasRenderTarget2D.h"
#include "Engine/World.h"
#include "Equipment/KRWeaponDebug.h"
#include "Input/KREnhancedInputComponent.h"
#include "KRGameplayTags.h"
#include "Map/KRScannableSettings.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Resources/KRItemDescriptor.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRObjectScanner )

static const FName ScannerScreenSlot( TEXT( "GlassMat" ) );
static const FName ScannerScreenTexture( TEXT( "Text" ) );

AKRObjectScanner::AKRObjectScanner()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	mScannerSkeletalMesh = CreateDefaultSubobject<USkeletalMeshComponent>( TEXT( "ScannerSkeletalMesh" ) );
	mScannerSkeletalMesh->SetupAttachment( RootComponent );
	mEquipmentSlot = EEquipmentSlot::ES_ARMS;
	mArmAnimation = EArmEquipment::AE_ObjectScanner;
}

void AKRObjectScanner::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRObjectScanner, mCurrentScannableDescriptor );
	DOREPLIFETIME( AKRObjectScanner, mClosestObject );
}

void AKRObjectScanner::BeginPlay()
{
	Super::BeginPlay();
	// A kind that was already set, for instance by LoadFromItemState, is kept.
	if( !HasValidCurrentDetails() )
	{
		EquipDefaultScannableResource();
	}
	RecreateScreenMaterial();
}

void AKRObjectScanner::Equip( AKRCharacterPlayer* character )
{
	Super::Equip( character );
	RecreateScreenMaterial();
	UpdateDistanceToClosestObject( true );
}

void AKRObjectScanner::UnEquip()
{
	// Its key can no longer close it.
	ForceCloseScannerInteractUI();
	Super::UnEquip();
	// Tick returns early while the scanner is not equipped, so it does not build the screen again
	// after this.
	DestroyScreenMaterial();
}

void AKRObjectScanner::OnCameraModeChanged_Implementation( ECameraMode newCameraMode )
{
	Super::OnCameraModeChanged_Implementation( newCameraMode );
	RecreateScreenMaterial();
}

void AKRObjectScanner::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( !IsEquipped() )
	{
		return;
	}
	if( HasAuthority() )
	{
		// The search comes before the beep, so that a beep due in the same tick is already timed
		// for the new target.
		mTimeUntilClosestObjectUpdate -= deltaSeconds;
		if( mTimeUntilClosestObjectUpdate <= 0.f )
		{
			UpdateClosestObject();
			mTimeUntilClosestObjectUpdate = mUpdateClosestObjectTime;
		}
		mTimeUntilNextBeep -= deltaSeconds;
		if( mTimeUntilNextBeep <= 0.f )
		{
			CheckForBeep();
			// CheckForBeep has just worked out this delay from the current distance, so the pause
			// adapts with every check.
			mTimeUntilNextBeep = mCurrentBeepDelay;
		}
	}
	// While the scanner is being raised, the camera mode may still change without notice.
	if( IsLocalInstigator() && !mHasPlayedCycleAnimation && ( !mScreenMaterialInstance || mScreenMaterialInstance->Parent != GetScreenMaterial() ) )
	{
		RecreateScreenMaterial();
	}
	UpdateDistanceToClosestObject( false );
	UpdateScreenMaterialData( deltaSeconds );
}

// ---------------------------------------------------------------------------------------------------------------------
// The kind to look for

void AKRObjectScanner::GetAvailableScannableDescriptors( TArray<TSubclassOf<UKRItemDescriptor>>& out_scannableDescriptors ) const
{
	// The order matters to the callers: index 0 is the default kind, and cycling walks the list by
	// index. Unlocked kinds come first, then the starting ones.
	out_scannableDescriptors.Reset();
	if( const AKRUnlockSubsystem* const UnlockSubsystem = AKRUnlockSubsystem::Get( GetWorld() ) )
	{
		out_scannableDescriptors = UnlockSubsystem->GetScannableObjects( this );
	}
	for( const TSubclassOf<UKRItemDescriptor> Descriptor : GetDefault<UKRScannableSettings>()->GetStartingScannableObjects( this ) )
	{
		if( Descriptor )
		{
			// A kind that is both unlocked and a starting one must not appear twice. CycleObjects
			// looks up its position with Find, which returns the first match, so in A, B, A, C it
			// would go from B to A and back to B without reaching C.
			out_scannableDescriptors.AddUnique( Descriptor );
		}
	}
}

void AKRObjectScanner::EquipDefaultScannableResource()
{
	TArray<TSubclassOf<UKRItemDescriptor>> Descriptors;
	GetAvailableScannableDescriptors( Descriptors );
	if( !Descriptors.IsEmpty() )
	{
		Server_SetScannableDescriptor( Descriptors[ 0 ], EKRScannerCycleDirection::CD_Forward, false );
	}
}

bool AKRObjectScanner::CycleObjects( EKRScannerCycleDirection direction )
{
	TArray<TSubclassOf<UKRItemDescriptor>> Descriptors;
	GetAvailableScannableDescriptors( Descriptors );
	const int32 Num = Descriptors.Num();
	if( Num == 0 )
	{
		return false;
	}
	// Find returns -1 for a kind that is not in the list, or when none is set; that counts as
	// index 0.
	const int32 OldIndex = FMath::Max( Descriptors.Find( mCurrentScannableDescriptor ), 0 );
	const int32 Step = direction == EKRScannerCycleDirection::CD_Forward ? 1 : -1;
	// Adding Num keeps the sum from going negative, so both ends wrap. With 4 kinds, a step back
	// from 0 gives (0 - 1 + 4) % 4 = 3, and a step forward from 3 gives 0. A single kind leads
	// back to itself, and the method then returns false.
	const int32 NewIndex = ( OldIndex + Step + Num ) % Num;
	if( NewIndex == OldIndex )
	{
		return false;
	}
	Server_SetScannableDescriptor( Descriptors[ NewIndex ], direction, true );
	if( !HasAuthority() )
	{
		// On a client, this plays the animation there at once.
		Multicast_PlayCycleAnimation( direction );
	}
	return true;
}

void AKRObjectScanner::SetScannableDescriptor(
	TSubclassOf<UKRItemDescriptor> newScannableDescriptor, EKRScannerCycleDirection cycleDirection, bool shouldPlayAnimation )
{
	Server_SetScannableDescriptor( newScannableDescriptor, cycleDirection, shouldPlayAnimation );
}

void AKRObjectScanner::Server_SetScannableDescriptor_Implementation(
	TSubclassOf<UKRItemDescriptor> newScannableDescriptor, EKRScannerCycleDirection cycleDirection, bool shouldPlayAnimation )
{
	const TSubclassOf<UKRItemDescriptor> OldDescriptor = mCurrentScannableDescriptor;
	// Choosing the same kind again ends here, without an animation or a new search.
	if( !newScannableDescriptor || newScannableDescriptor == OldDescriptor )
	{
		return;
	}
	// Set before the notification, because the search started there reads the new kind.
	mCurrentScannableDescriptor = newScannableDescriptor;
	OnScannableResourceChanged();

	if( cycleDirection == EKRScannerCycleDirection::CD_Automatic )
	{
		TArray<TSubclassOf<UKRItemDescriptor>> Descriptors;
		GetAvailableScannableDescriptors( Descriptors );
		// The direction follows the positions in the list: from index 3 to 1 is backward, from 1
		// to 3 forward. A previous kind that is not in the list has index -1, which makes the
		// change count as forward.
		const bool IsBackward = Descriptors.Find( newScannableDescriptor ) < Descriptors.Find( OldDescriptor );
		cycleDirection = IsBackward ? EKRScannerCycleDirection::CD_Backward : EKRScannerCycleDirection::CD_Forward;
	}
	if( cycleDirection != EKRScannerCycleDirection::CD_None && shouldPlayAnimation )
	{
		Multicast_PlayCycleAnimation( cycleDirection );
	}
	ForceNetUpdate();
	FlushItemState();
}

void AKRObjectScanner::OnScannableResourceChanged()
{
	// While the scanner is not equipped there is nothing to refresh; Tick resumes the search once
	// it is.
	if( IsEquipped() )
	{
		UpdateClosestObject();
		K2_OnScannableResourceChanged();
		RepaintScreenRenderTarget();
	}
}

void AKRObjectScanner::Multicast_PlayCycleAnimation_Implementation( EKRScannerCycleDirection cycleDirection )
{
	PlayCycleAnimation( cycleDirection );
	// From now on Tick no longer compares the screen material with the camera mode;
	// OnCameraModeChanged still rebuilds it.
	mHasPlayedCycleAnimation = true;
}

FKRDynamicStruct AKRObjectScanner::SaveToItemState_Implementation() const
{
	FKRObjectScannerItemState State;
	// Only the kind is saved. The closest object depends on where the holder is and is searched
	// for again after loading.
	State.CurrentScanDescriptor = mCurrentScannableDescriptor;
	return FKRDynamicStruct( State );
}

void AKRObjectScanner::LoadFromItemState_Implementation( const FKRDynamicStruct& itemState )
{
	// A state of another struct type gives null here and leaves the current kind as it is.
	if( const FKRObjectScannerItemState* const State = itemState.GetValueAs<FKRObjectScannerItemState>() )
	{
		mCurrentScannableDescriptor = State->CurrentScanDescriptor;
		OnScannableResourceChanged();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The nearest thing of that kind

AActor* AKRObjectScanner::GetClosestObjectIfLoaded() const
{
	// Get does not load anything: an actor in a level that is not streamed in gives null, although
	// mClosestObject still refers to it and has a location for it.
	AActor* const Actor = mClosestObject.Actor.Get();
	return IsValid( Actor ) ? Actor : nullptr;
}

void AKRObjectScanner::UpdateClosestObject()
{
	if( !HasAuthority() )
	{
		return;
	}
	// Stays empty when no valid kind is set, so the comparison below then clears the previous
	// target.
	FScannableActorDetails Closest;
	if( HasValidCurrentDetails() )
	{
		const TSubclassOf<UKRScannableDetails> CustomDetails = UKRItemDescriptor::GetCustomScannableDetails( mCurrentScannableDescriptor );
		// The search runs on a class default object, so no instance is created. Kinds without
		// details of their own use the base class.
		const UKRScannableDetails* const Details = CustomDetails ? CustomDetails.GetDefaultObject() : GetDefault<UKRScannableDetails>();
		Closest = Details->FindClosestRelevantActor( GetWorld(), GetActorLocation(), 0.f, UKRItemDescriptor::GetClassToScanFor( mCurrentScannableDescriptor ) );
	}
	// Comparing paths instead of pointers also works for actors that are not loaded. Only a change
	// of target is stored, sent and announced.
	if( Closest.Actor.ToSoftObjectPath() != mClosestObject.Actor.ToSoftObjectPath() )
	{
		mClosestObject = Closest;
		UpdateDistanceToClosestObject( true );
		ForceNetUpdate();
	}
}

void AKRObjectScanner::UpdateDistanceToClosestObject( bool forceEvent )
{
	const bool WasInScanRange = mClosestObjectInScanRange;
	// Without a target or a holder the distance stays at the maximum, which gives "not in range"
	// and a normalized distance of 1.
	float Distance = MAX_flt;
	mAngleToClosestObject = 0.f;
	if( const APawn* const Holder = mClosestObject.Actor.IsNull() ? nullptr : GetInstigator() )
	{
		FVector Eyes;
		FRotator View;
		Holder->GetActorEyesViewPoint( Eyes, View );
		const FVector Offset = mClosestObject.GetActorLocation() - Eyes;
		// The angle ignores height, so a target straight ahead but far below still counts as aimed
		// at. The distance further down does include height.
		const double Cosine = Offset.GetSafeNormal2D() | View.Vector().GetSafeNormal2D();
		// Rounding can push the cosine slightly past 1, for which Acos has no result; hence the
		// clamp. The angle runs from 0 straight ahead to 180 behind, without telling left from
		// right.
		mAngleToClosestObject = static_cast<float>( FMath::RadiansToDegrees( FMath::Acos( FMath::Clamp( Cosine, -1.0, 1.0 ) ) ) );
		Distance = static_cast<float>( Offset.Size() );
		if( IsWeaponDebugEnabled() )
		{
			DrawDebugLine( GetWorld(), Eyes, Eyes + Offset, FColor::Red );
		}
	}
	mClosestObjectInScanRange = Distance <= mDetectionRange;
	mNormalizedDistanceToClosestObject = FMath::Clamp( Distance / mDetectionRange, 0.f, 1.f );
	// The event fires when the range is entered or left, or when the caller knows that the target
	// or the holder is new, not on every tick.
	if( forceEvent || mClosestObjectInScanRange != WasInScanRange )
	{
		K2_OnClosestObjectStateChanged();
	}
	// Zero seconds refresh the values shown without moving the scan line animation on; Tick does
	// that once per frame.
	UpdateScreenMaterialData( 0.f );
}

void AKRObjectScanner::CheckForBeep()
{
	constexpr float InRangeFactor = 0.85f;

	if( !HasValidCurrentDetails() )
	{
		return;
	}
	UpdateDistanceToClosestObject( false );
	// In range, the factor keeps the delay below the maximum even at the edge. With delays from
	// 0.5 to 2.5 seconds, a target at half the range gives 0.5 * 0.85 = 0.425 and so a delay of
	// 1.35 seconds.
	const float Alpha = mNormalizedDistanceToClosestObject * ( mClosestObjectInScanRange ? InRangeFactor : 1.f );
	mCurrentBeepDelay = mClosestObject.Actor.IsNull() ? mBeepDelayMax : FMath::Lerp( mBeepDelayMin, mBeepDelayMax, Alpha );
	// Out of range no beep is sent, and the delay is merely the time until the next check.
	if( mClosestObjectInScanRange )
	{
		Multicast_PlayBeepAnimation();
	}
}

void AKRObjectScanner::Multicast_PlayBeepAnimation_Implementation()
{
	UpdateDistanceToClosestObject( false );
	Local_PlayBeep();
}

void AKRObjectScanner::Local_PlayBeep()
{
	// Phase 0 is where the scan lines are at full opacity, so they flash with the beep.
	mScreenScanLinePhase = 0.f;
	UpdateScreenMaterialData( 0.f );
	K2_PlayScannerBeepVFX();
}

// ---------------------------------------------------------------------------------------------------------------------
// The screen

void AKRObjectScanner::RepaintScreenRenderTarget()
{
	if( mScreenCanvasRenderTarget2D )
	{
		mScreenCanvasRenderTarget2D->UpdateResource();
	}
}

// The screen has one material for the first person view and one for the others, so a change of
// view means building the instance again.
UMaterialInterface* AKRObjectScanner::GetScreenMaterial() const { return IsInstigatorInFirstPerson() ? mScreenMaterial1P : mScreenMaterial3P; }

void AKRObjectScanner::RecreateScreenMaterial()
{
	constexpr int32 ScreenWidth = 256;
	constexpr int32 ScreenHeight = 64;

	DestroyScreenMaterial();
	mScreenCanvasRenderTarget2D = UCanvasRenderTarget2D::CreateCanvasRenderTarget2D( this, UCanvasRenderTarget2D::StaticClass(), ScreenWidth, ScreenHeight );
	// Bound before the repaint, which calls PaintScannerScreen through this delegate. After that
	// the canvas is painted only on request, not every frame.
	mScreenCanvasRenderTarget2D->OnCanvasRenderTargetUpdate.AddDynamic( this, &AKRObjectScanner::PaintScannerScreen );
	RepaintScreenRenderTarget();
	if( UMaterialInterface* const Material = GetScreenMaterial() )
	{
		mScreenMaterialInstance = UMaterialInstanceDynamic::Create( Material, this );
		mScreenMaterialInstance->SetTextureParameterValue( ScannerScreenTexture, mScreenCanvasRenderTarget2D );
		mScannerSkeletalMesh->SetMaterialByName( ScannerScreenSlot, mScreenMaterialInstance );
		UpdateScreenMaterialData( 0.f );
	}
}

void AKRObjectScanner::DestroyScreenMaterial()
{
	if( mScreenMaterialInstance )
	{
		// The material lets go of the render target and the mesh of the material before either is
		// marked as garbage. The pointers are then cleared, so a second call does nothing and
		// UpdateScreenMaterialData returns early.
		mScreenMaterialInstance->SetTextureParameterValue( ScannerScreenTexture, nullptr );
		mScannerSkeletalMesh->SetMaterialByName( ScannerScreenSlot, nullptr );
		mScreenMaterialInstance->MarkAsGarbage();
		mScreenMaterialInstance = nullptr;
	}
	if( mScreenCanvasRenderTarget2D )
	{
		mScreenCanvasRenderTarget2D->OnCanvasRenderTargetUpdate.Clear();
		mScreenCanvasRenderTarget2D->MarkAsGarbage();
		mScreenCanvasRenderTarget2D = nullptr;
	}
}

void AKRObjectScanner::UpdateScreenMaterialData( float deltaSeconds )
{
	// The screen shows the distance in full up to the first angle, and nothing beyond the second, in degrees.
	constexpr float FullAngle = 30.f;
	constexpr float LostAngle = 70.f;
	constexpr float PhasesPerSecond = 3.33f;
	constexpr float PhaseLength = 4.f;

	if( !mScreenMaterialInstance )
	{
		return;
	}
	// 1 up to 30 degrees, 0 from 70 on, and linear between them: 60 degrees give 1 - 30 / 40 =
	// 0.25. Easing turns that into 0.125, so a target at a fifth of the range shows as 0.8 * 0.125
	// = 0.1.
	const float Aim = 1.f - ( FMath::Clamp( mAngleToClosestObject, FullAngle, LostAngle ) - FullAngle ) / ( LostAngle - FullAngle );
	const float Value = ( 1.f - mNormalizedDistanceToClosestObject ) * FMath::InterpEaseInOut( 0.f, 1.f, Aim, 2.f );
	mScreenMaterialInstance->SetScalarParameterValue( TEXT( "Value" ), mClosestObjectInScanRange ? Value : 0.f );
	mScreenMaterialInstance->SetScalarParameterValue( TEXT( "ShowOutOfRangeWarning" ), mClosestObjectInScanRange ? 0.f : 1.f );

	// The phase wraps at 4, which takes about 1.2 seconds.
	mScreenScanLinePhase = FMath::Fmod( deltaSeconds * PhasesPerSecond + mScreenScanLinePhase, PhaseLength );
	// Rises to 2 and falls back to 0. After clamping, the warning fades in during the first
	// quarter of the cycle, stays full for two quarters and fades out in the last.
	const float Warning = mScreenScanLinePhase < PhaseLength / 2.f ? mScreenScanLinePhase : PhaseLength - mScreenScanLinePhase;
	mScreenMaterialInstance->SetScalarParameterValue( TEXT( "OutOfRangeOpacity" ), FMath::Clamp( Warning, 0.f, 1.f ) );
	// The scan lines fade out over the first quarter of the cycle, about 0.3 seconds.
	mScreenMaterialInstance->SetScalarParameterValue( TEXT( "ScanLinesOpacity" ), FMath::Clamp( 1.f - mScreenScanLinePhase, 0.f, 1.f ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// Input and the menu

void AKRObjectScanner::AddEquipmentActionBindings()
{
	Super::AddEquipmentActionBindings();
	if( UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		Component->BindActionByTag(
			FKRGameplayTags::Input.Equipment_ObjectScanner_OpenMenu, ETriggerEvent::Triggered, this, &AKRObjectScanner::Input_OpenMenu );
		Component->BindActionByTag(
			FKRGameplayTags::Input.Equipment_ObjectScanner_OpenMenu, ETriggerEvent::Completed, this, &AKRObjectScanner::Input_OpenMenu );
		Component->BindActionByTag( FKRGameplayTags::Input.Equipment_ObjectScanner_Cycle, ETriggerEvent::Triggered, this, &AKRObjectScanner::Input_Cycle );
	}
}

void AKRObjectScanner::Input_OpenMenu( const FInputActionValue& actionValue )
{
	// The menu stays open while the key is held: Triggered arrives with a non-zero value, and
	// Completed with zero on release.
	if( actionValue.IsNonZero() )
	{
		OpenScannerInteractUI();
	}
	else
	{
		ForceCloseScannerInteractUI();
	}
}

void AKRObjectScanner::Input_Cycle( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		CycleForward();
	}
}

void AKRObjectScanner::OpenScannerInteractUI()
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	AKRPlayerController* const Controller = Character ? Character->GetKRPlayerController() : nullptr;
	UKRGameUI* const GameUI = Controller ? Controller->GetGameUI() : nullptr;
	// Triggered can repeat while the key is held, so a menu that already exists is kept.
	if( !GameUI || IsValid( mScannerMenuWidget ) )
	{
		return;
	}
	mScannerMenuWidget = CreateWidget<UKRInteractWidget>( Controller, mScannerMenuWidgetClass, TEXT( "ScannerMenuWidget" ) );
	if( mScannerMenuWidget )
	{
		mScannerMenuWidget->mInteractObject = this;
		GameUI->PushWidget( mScannerMenuWidget );
	}
}

void AKRObjectScanner::ForceCloseScannerInteractUI()
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	const AKRPlayerController* const Controller = Character ? Character->GetKRPlayerController() : nullptr;
	if( UKRGameUI* const GameUI = Controller && mScannerMenuWidget ? Controller->GetGameUI() : nullptr )
	{
		GameUI->PopWidget( mScannerMenuWidget );
		// Without this, OpenScannerInteractUI could take the old widget for an open menu and
		// refuse to show a new one.
		mScannerMenuWidget = nullptr;
	}
}
