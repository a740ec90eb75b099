/*
 * Carries blueprint requests and file pieces between a player's machine and the server. Each call
 * looks up the blueprint subsystem of its own world and hands its arguments over, and has no
 * effect when there is no subsystem. A file transfer is a conversation: a client reports how far
 * it is, and the subsystem on the other side gets this object along with the request. What comes
 * back ends in one of the Client functions, as a piece, a last piece or a failure.
 */
#include "Blueprints/KRBlueprintRemoteCallObject.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintRemoteCallObject )

void UKRBlueprintRemoteCallObject::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// The value goes out only with the first replication of this object, so a later change on the
	// server does not reach the client.
	DOREPLIFETIME_CONDITION( UKRBlueprintRemoteCallObject, mForceNetField_UKRSignDataRemoteCallObject, COND_InitialOnly );
}

void UKRBlueprintRemoteCallObject::Server_DeleteBlueprintDescriptor_Implementation( const FString& blueprintName )
{
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	// The descriptor is non-null only if the subsystem is too, so the body needs no second check.
	// An unknown name ends the request silently.
	if( UKRBlueprintDescriptor* const Descriptor = Blueprints ? Blueprints->FindBlueprintDescriptor( blueprintName ) : nullptr )
	{
		Blueprints->DeleteBlueprintDescriptor( Descriptor );
	}
}

void UKRBlueprintRemoteCallObject::Server_SetBlueprintRecordData_Implementation( const TArray<FBlueprintRecord>& categoryRecords )
{
	if( AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() ) )
	{
		Blueprints->AddBlueprintRecordsFromClient( categoryRecords );
	}
}

void UKRBlueprintRemoteCallObject::Server_SetCategoryRecordData_Implementation( const TArray<FBlueprintCategoryRecord>& categoryRecords )
{
	if( AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() ) )
	{
		Blueprints->SetCategoryRecordsFromClient( categoryRecords );
	}
}

void UKRBlueprintRemoteCallObject::Server_RequestFileData_Implementation( const FString& fileName, int32 currentProgress )
{
	if( AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() ) )
	{
		Blueprints->SendFileData( *this, fileName, currentProgress );
	}
}

void UKRBlueprintRemoteCallObject::Client_RespondFileFailure_Implementation( const FString& fileName )
{
	if( AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() ) )
	{
		Blueprints->ReceiveFileFailure( fileName );
	}
}

void UKRBlueprintRemoteCallObject::Client_RespondFinalFileDataResponse_Implementation( const TArray<uint8>& fileData, const FBlueprintRecord& record )
{
	if( AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() ) )
	{
		// The record travels with the last piece only, while the earlier pieces are bare bytes.
		Blueprints->ReceiveFinalFileData( fileData, record );
	}
}

void UKRBlueprintRemoteCallObject::Client_RespondFileDataResponse_Implementation( const TArray<uint8>& fileData )
{
	if( AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() ) )
	{
		Blueprints->ReceiveFileData( fileData );
	}
}
