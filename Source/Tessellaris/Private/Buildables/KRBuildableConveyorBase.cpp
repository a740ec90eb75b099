#include "Buildables/KRBuildableConveyorBase.h"

#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRFactoryConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableConveyorBase )

AKRBuildableConveyorBase::AKRBuildableConveyorBase()
{
	const auto CreatePort = [ this ]( FName name )
	{
		UKRFactoryConnectionComponent* const Port = CreateDefaultSubobject<UKRFactoryConnectionComponent>( name );
		Port->SetDirection( EFactoryConnectionDirection::FCD_ANY );
		Port->SetForwardPeekAndGrabToBuildable( true );
		Port->SetConnectorClearance( 0.f );
		Port->SetupAttachment( RootComponent );
		return Port;
	};
	mConnection0 = CreatePort( TEXT( "ConveyorAny0" ) );
	mConnection1 = CreatePort( TEXT( "ConveyorAny1" ) );
	mConnection1->SetRelativeLocation( FVector( 100.0, 0.0, 0.0 ) );

	mRemoveBuildableFromSubsystemOnDismantle = true;
	mFactoryTickFunction.bCanEverTick = true;
}
