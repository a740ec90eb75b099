/*
 * Supplies default behaviour for save managers that cannot transfer saves. Upload and download
 * report failure with a localized message before they return, and never call the progress
 * delegate. Listeners for changes to the list of saves are kept in mOnSavesChanged.
 */
#include "Save/KRSaveManagerInterface.h"

#include "GameFramework/PlayerController.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSaveManagerInterface )

void IKRSaveManagerInterface::UploadSave(
	const FSaveHeader& save, FOnSaveManagerTransferCompleted completeDelegate, FOnSaveManagerTransferProgress progressDelegate )
{
	completeDelegate.ExecuteIfBound( false, FText::FromStringTable( TEXT( "Messages_UI" ), TEXT( "Warnings/Save/UploadNotImplemented" ) ) );
}

void IKRSaveManagerInterface::DownloadSave(
	const FSaveHeader& saveGame, FOnSaveManagerTransferCompleted completeDelegate, FOnSaveManagerTransferProgress progressDelegate )
{
	completeDelegate.ExecuteIfBound( false, FText::FromStringTable( TEXT( "Messages_UI" ), TEXT( "Warnings/Save/DownloadNotImplemented" ) ) );
}

void IKRSaveManagerInterface::BindOnSavesChanged( const FOnSaveManagerRefreshSaves& onRefreshSaves ) { mOnSavesChanged.Add( onRefreshSaves ); }

// The entry is found by comparison, so pass the same delegate that was bound.
void IKRSaveManagerInterface::UnbindOnSavesChanged( const FOnSaveManagerRefreshSaves& onRefreshSaves ) { mOnSavesChanged.Remove( onRefreshSaves ); }
