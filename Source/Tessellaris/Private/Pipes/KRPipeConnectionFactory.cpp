/*
 * Gives a machine port a fluid box of its own, so that it is a member of a pipe network in its own
 * right. BeginPlay sizes the box on the authority only, while the integrant pointer is set
 * everywhere. The port leaves its network when it is destroyed or when the partner cuts the link,
 * and in the second case it also loses its fluid type and contents.
 */
#include "Pipes/KRPipeConnectionFactory.h"

#include "Engine/World.h"
#include "Factory/KRFactorySettings.h"
#include "KRGlobalSettings.h"
#include "KRLogCategories.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Pipes/KRPipeSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeConnectionFactory )

static constexpr float MachinePortColumnHeight = 1.5f;

void UKRPipeConnectionFactory::BeginPlay()
{
	Super::BeginPlay();
	// Must follow the base method, which sets this to the owner. Transfers then use the port's own
	// box.
	mFluidIntegrant = this;
	if( !OwnerHasAuthority() )
	{
		return;
	}

	// The tolerance keeps a volume that is below the minimum by rounding alone from being
	// reported.
	if( mFluidBoxVolume < FFluidBox::MinVolume - UE_KINDA_SMALL_NUMBER )
	{
		UE_LOG( LogPipes, Warning, TEXT( "%s::%s fluid volume (%.2f m3) is below the minimum required volume (%.2f m3) for fluid stability." ),
			*GetOwner()->GetName(), *GetName(), mFluidBoxVolume, FFluidBox::MinVolume );
	}
	mFluidBoxVolume = FMath::Max( mFluidBoxVolume, FFluidBox::MinVolume );

	// Both ends are at the same point, so the box is level.
	mFluidBox.SetHeightsBetween( GetComponentLocation(), GetComponentLocation() );
	mFluidBox.ColumnHeight = MachinePortColumnHeight;
	mFluidBox.MaxContent = mFluidBoxVolume;
	if( mApplyAdditionalPressure && mPipeConnectionType == EPipeConnectionType::PCT_PRODUCER )
	{
		mFluidBox.AddedPressure = UKRGlobalSettings::GetFactorySettingsCDO()->mAddedPipeProductionPressure;
	}
}

void UKRPipeConnectionFactory::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( endPlayReason == EEndPlayReason::Destroyed && OwnerHasAuthority() )
	{
		LeaveNetwork();
	}
	Super::EndPlay( endPlayReason );
}

void UKRPipeConnectionFactory::OnDisconnectedFrom()
{
	if( OwnerHasAuthority() )
	{
		LeaveNetwork();
		mFluidDescriptor = nullptr;
		// The owning class is named here because the property is declared in
		// UKRPipeConnectionComponent. The direct write also skips OnRep_FluidDescriptor on the
		// server.
		MARK_PROPERTY_DIRTY_FROM_NAME( UKRPipeConnectionComponent, mFluidDescriptor, this );
		mFluidBox.Flush();
	}
}

void UKRPipeConnectionFactory::LeaveNetwork()
{
	// Links are also cut while a closed world is collected, when its networks may be gone already.
	UWorld* const World = GetWorld();
	if( AKRPipeSubsystem* const Subsystem = World && !World->bIsTearingDown ? AKRPipeSubsystem::Get( World ) : nullptr )
	{
		Subsystem->UnregisterFluidIntegrant( this );
	}
}
