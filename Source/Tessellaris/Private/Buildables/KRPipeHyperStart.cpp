/*
 * Gives the start of a hyper pipe one connection at its root, and lets it produce only while that
 * connection is connected.
 */
#include "Buildables/KRPipeHyperStart.h"

#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPipeHyperStart )

AKRPipeHyperStart::AKRPipeHyperStart()
{
	mConnection0 = CreateDefaultSubobject<UKRPipeConnectionComponentHyper>( TEXT( "Connection0" ) );
	mConnection0->SetupAttachment( RootComponent );
}

bool AKRPipeHyperStart::CanProduce_Implementation() const { return mConnection0 && mConnection0->IsConnected(); }
