#pragma once

#include "Blueprints/KRBlueprintTypes.h"
#include "KRRemoteCallObject.h"
#include "KRBlueprintRemoteCallObject.generated.h"

class AKRBuildableBlueprintDesigner;

/** Carries a client's requests about blueprints to the server, and the blueprint files to the client. */
UCLASS()
class TESSELLARIS_API UKRBlueprintRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	UFUNCTION( Server, Reliable )
	void Server_DeleteBlueprintDescriptor( const FString& blueprintName );

	// These three act only if the controller is the one that owns this object.
	UFUNCTION( Server, Reliable )
	void Server_LoadBlueprintInDesigner( AKRBuildableBlueprintDesigner* designer, AKRPlayerController* controller, const FString& blueprintName );
	UFUNCTION( Server, Reliable )
	void Server_ClearBlueprintDesigner( AKRBuildableBlueprintDesigner* designer, AKRPlayerController* controller );
	/** Saves the content of the designer. The two category records say where the blueprint is listed, because the record's own pointers are not sent. */
	UFUNCTION( Server, Reliable )
	void Server_SaveBlueprintInDesigner( AKRBuildableBlueprintDesigner* designer, AKRPlayerController* controller, const FBlueprintRecord& record,
		const FBlueprintCategoryRecord& categoryRecord, const FBlueprintSubCategoryRecord& subCategoryRecord );

	/** Refuses a request for a file. */
	UFUNCTION( Client, Reliable )
	void Client_RespondFileFailure( const FString& fileName );
	/** Carries the last chunk of a file, and the record of its blueprint. */
	UFUNCTION( Client, Reliable )
	void Client_RespondFinalFileDataResponse( const TArray<uint8>& fileData, const FBlueprintRecord& record );
	UFUNCTION( Client, Reliable )
	void Client_RespondFileDataResponse( const TArray<uint8>& fileData );

	/** Asks for the next chunk of a blueprint file. currentProgress is the number of bytes that the client has. */
	UFUNCTION( Server, Reliable )
	void Server_RequestFileData( const FString& fileName, int32 currentProgress );

	/** Sends edits of blueprints. */
	UFUNCTION( Server, Reliable )
	void Server_SetBlueprintRecordData( const TArray<FBlueprintRecord>& categoryRecords );
	/** Sends a new layout of the menu. */
	UFUNCTION( Server, Reliable )
	void Server_SetCategoryRecordData( const TArray<FBlueprintCategoryRecord>& categoryRecords );

private:
	/** Returns whether the designer stands, and the controller is the one that owns this object. */
	bool CanActOnDesigner( const AKRBuildableBlueprintDesigner* designer, const AKRPlayerController* controller ) const;

	/** A dummy: an object replicates only if it has a replicated property. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRSignDataRemoteCallObject = false;
};
