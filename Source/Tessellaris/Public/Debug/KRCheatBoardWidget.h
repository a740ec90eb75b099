#pragma once

#include "UObject/WeakObjectPtr.h"
#include "Widgets/DeclarativeSyntaxSupport.h"
#include "Widgets/SWidget.h"

class APlayerController;
class UCheatManager;

/** The window in which a player picks a cheat. The HUD opens it over the game. */
// TODO(Debug): the list of the cheats, and running them.
class TESSELLARIS_API SKRCheatBoardWidget : public SWidget
{
	// clang-format off
	SLATE_BEGIN_ARGS( SKRCheatBoardWidget ) : _CheatManager( nullptr ) {}
		SLATE_ARGUMENT( UCheatManager*, CheatManager )
	SLATE_END_ARGS()

	void Construct( const FArguments& arguments );
	// clang-format on

	/** Removes the board, and gives mouse and keys back to the game. */
	void CloseCheatBoard();

private:
	TWeakObjectPtr<UCheatManager> mCheatManager;
};
