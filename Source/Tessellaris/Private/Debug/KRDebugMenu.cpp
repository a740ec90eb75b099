/*
 * Keeps a debug menu as plain data: named menus with lists of items, and named windows with lines
 * of text and key-value pairs. The building functions append to these containers and hand the menu
 * or window name back through an output parameter, so that calls can be chained. A window has to
 * exist before text is written to it, since writes to an unknown window are dropped. Stored
 * settings take effect through commands: InitCustomMenuItems turns them into a function name with
 * an argument, and ExecutePendingCommand calls that function on the menu object.
 */
#include "Debug/KRDebugMenu.h"

#include "Containers/StringConv.h"
#include "Debug/KRDebugFPSGraph.h"
#include "Debug/KRDebugSettings.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "Misc/OutputDeviceNull.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDebugMenu )

DEFINE_LOG_CATEGORY( LogDebugMenu );

// For whoever draws the menu.
static TAutoConsoleVariable<bool> CVarDebugMenuActive( TEXT( "DebugMenuActive" ), false, TEXT( "Enables the debug menu\n" ) );

// The class default object belongs to no running game, so it answers null without asking the base
// class.
UWorld* UDebugMenu::GetWorld() const { return HasAnyFlags( RF_ClassDefaultObject ) ? nullptr : Super::GetWorld(); }

// Callers must be ready for null, which results if the world, its game instance, the subsystem or
// the menu itself is missing.
UDebugMenu* UDebugMenu::Get( UWorld* World )
{
	const UGameInstance* const GameInstance = World ? World->GetGameInstance() : nullptr;
	const UDebugMenuSubsystem* const Subsystem = GameInstance ? GameInstance->GetSubsystem<UDebugMenuSubsystem>() : nullptr;
	return Subsystem ? Subsystem->DebugMenu : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// Items

FName UDebugMenu::FindOrAddMenu( FName Menu )
{
	// An existing menu keeps its items, and an unknown one is created empty. After this call
	// Menus[ Menu ] can be used without a check.
	Menus.FindOrAdd( Menu );
	return Menu;
}

// An item's name can be called as a function of this object, so an item named like one of these
// building functions would call the builder instead of its own handler. FName comparison ignores
// case, so "slider" is refused as well.
bool UDebugMenu::IsValidMenuItemName( FName Item )
{
	static const TSet<FName> ReservedNames = { TEXT( "Item" ), TEXT( "CheckBox" ), TEXT( "ComboBox" ), TEXT( "Menu" ), TEXT( "Slider" ), TEXT( "SubMenu" ),
		TEXT( "ToggleItem" ), TEXT( "ToggleWindow" ), TEXT( "Window" ), TEXT( "WindowText" ), TEXT( "ClearWindow" ) };
	return !ReservedNames.Contains( Item );
}

// Returns null for a reserved name, but OutMenu is set and the menu exists even then, so a chain
// of calls can go on. The returned pointer is good only until the next item is added to the same
// menu, since the array may then move its elements.
FDebugMenuItem* UDebugMenu::AddItem( FName Menu, FName Item, EDebugMenuItemType Type, FName& OutMenu )
{
	OutMenu = FindOrAddMenu( Menu );
	if( !IsValidMenuItemName( Item ) )
	{
		UE_LOG( LogDebugMenu, Error, TEXT( "Invalid Menu Item Name: %s" ), *Item.ToString() );
		return nullptr;
	}
	FDebugMenuItem& NewItem = Menus[ Menu ].Emplace_GetRef();
	NewItem.Name = Item;
	NewItem.Type = Type;
	return &NewItem;
}

// The variable is looked up once, while the menu is built, so it must be registered by then. If it
// is missing, the error is logged and no item is added.
FDebugMenuItem* UDebugMenu::AddCVarItem( FName Menu, FName Item, EDebugMenuItemType Type, const FString& CVar, FName& OutMenu )
{
	IConsoleVariable* const Variable = IConsoleManager::Get().FindConsoleVariable( *CVar );
	// If the item name is invalid too, control goes on to AddItem, which reports the name, so only
	// one error is logged.
	if( !Variable && IsValidMenuItemName( Item ) )
	{
		OutMenu = FindOrAddMenu( Menu );
		UE_LOG( LogDebugMenu, Error, TEXT( "Unable to find console variable %s for menu item %s" ), *CVar, *Item.ToString() );
		return nullptr;
	}
	FDebugMenuItem* const NewItem = AddItem( Menu, Item, Type, OutMenu );
	if( NewItem )
	{
		NewItem->CVar = Variable;
	}
	return NewItem;
}

void UDebugMenu::Item( FName Menu, FName Item, FName& OutMenu ) { AddItem( Menu, Item, EDebugMenuItemType::MenuItem, OutMenu ); }

void UDebugMenu::ToggleItem( FName Menu, FName Item, FName& OutMenu, bool bDefault, bool bSettings )
{
	if( FDebugMenuItem* const NewItem = AddItem( Menu, Item, EDebugMenuItemType::ToggleItem, OutMenu ) )
	{
		NewItem->bDefault = bDefault;
		NewItem->bSettings = bSettings;
	}
}

void UDebugMenu::CheckBox( FName Menu, FName Item, FName& OutMenu, bool bDefault, bool bSettings )
{
	if( FDebugMenuItem* const NewItem = AddItem( Menu, Item, EDebugMenuItemType::CheckBox, OutMenu ) )
	{
		NewItem->bValue = bDefault;
		NewItem->bDefault = bDefault;
		NewItem->bSettings = bSettings;
	}
}

void UDebugMenu::Slider( FName Menu, FName Item, FName& OutMenu, float Min, float Max, bool bInt, float Default, bool bSettings )
{
	if( FDebugMenuItem* const NewItem = AddItem( Menu, Item, bInt ? EDebugMenuItemType::SliderInt : EDebugMenuItemType::Slider, OutMenu ) )
	{
		NewItem->Min = Min;
		NewItem->Max = Max;
		NewItem->Default = Default;
		NewItem->bSettings = bSettings;
	}
}

void UDebugMenu::ComboBox( FName Menu, FName Item, FName& OutMenu, const FString& Choices, const FString& Default, bool bSettings )
{
	if( FDebugMenuItem* const NewItem = AddItem( Menu, Item, EDebugMenuItemType::ComboBox, OutMenu ) )
	{
		NewItem->Choices = Choices;
		// SplitString returns at least one piece, so index 0 is valid even if Choices is empty.
		// "Low|Mid|High" selects "Low".
		NewItem->Selected = SplitString( Choices, { TEXT( '|' ) } )[ 0 ];
		NewItem->DefaultChoice = Default;
		NewItem->bSettings = bSettings;
	}
}

void UDebugMenu::CheckCVar( FName Menu, FName Item, const FString& CVar, FName& OutMenu )
{
	AddCVarItem( Menu, Item, EDebugMenuItemType::CheckCVar, CVar, OutMenu );
}

void UDebugMenu::ComboCVar( FName Menu, FName Item, FName& OutMenu, const FString& CVar, const TMap<int32, FString>& Choices )
{
	if( FDebugMenuItem* const NewItem = AddCVarItem( Menu, Item, EDebugMenuItemType::ComboCVar, CVar, OutMenu ) )
	{
		NewItem->CVarChoices = Choices;
	}
}

// NAME_None is not a reserved name, so AddItem accepts it, and separators need no names of their
// own.
void UDebugMenu::Separator( FName Menu, FName& OutMenu ) { AddItem( Menu, NAME_None, EDebugMenuItemType::Separator, OutMenu ); }

void UDebugMenu::SubMenu( FName Menu, FName Item, FName& OutSubMenu )
{
	FindOrAddMenu( Menu );
	// A menu that already exists is reused with its items, but the entry below is still appended.
	// The same submenu can therefore be listed under several parents.
	if( !Menus.Contains( Item ) )
	{
		SubMenus.Add( Item );
		Menus.Add( Item );
	}
	OutSubMenu = Item;

	// The parent is looked up again only now, because adding the submenu to Menus may have moved
	// the map's entries.
	FDebugMenuItem& NewItem = Menus[ Menu ].Emplace_GetRef();
	NewItem.Name = Item;
	NewItem.Type = EDebugMenuItemType::Menu;
}

void UDebugMenu::ToggleWindow( FName Menu, FName Window, FName& OutMenu, bool bDefault, bool bSettings )
{
	OutMenu = FindOrAddMenu( Menu );
	FDebugWindow& ToggledWindow = FindOrAddWindow( Window, false );
	if( bSettings )
	{
		// With bSettings the stored value replaces the visibility the window had before, and
		// bDefault stands in if there is no Settings object.
		ToggledWindow.bVisible = Settings ? Settings->GetBool( Window, bDefault ) : bDefault;
	}

	FDebugMenuItem& NewItem = Menus[ Menu ].Emplace_GetRef();
	NewItem.Name = Window;
	NewItem.Type = EDebugMenuItemType::ToggleWindow;
	NewItem.bDefault = bDefault;
	NewItem.bSettings = bSettings;
}

// Delimiters match in either case, so a delimiter "x" also splits at "X". Neighbouring delimiters
// yield empty pieces: "a||b" split at "|" gives "a", "" and "b". An empty text gives one empty
// piece, never an empty array.
TArray<FString> UDebugMenu::SplitString( const FString& Text, const TSet<TCHAR>& Delimiters )
{
	constexpr TCHAR InnerDelimiter = 0x25b8; // Menus show it between the names of a path, so it separates in any case.
	TArray<FString> Pieces;
	Pieces.Emplace();
	for( const TCHAR Char : FStringView( Text ) )
	{
		if( Char == InnerDelimiter || Delimiters.Contains( FChar::ToLower( Char ) ) || Delimiters.Contains( FChar::ToUpper( Char ) ) )
		{
			Pieces.Emplace();
		}
		else
		{
			Pieces.Last().AppendChar( Char );
		}
	}
	return Pieces;
}

// ---------------------------------------------------------------------------------------------------------------------
// Windows

FDebugWindow& UDebugMenu::FindOrAddWindow( FName Window, bool bVisible )
{
	// A window that exists keeps its visibility, as bVisible counts only for a new one. The
	// returned reference must not be kept while further windows are added, since the map may move
	// them.
	if( FDebugWindow* const Existing = Windows.Find( Window ) )
	{
		return *Existing;
	}
	FDebugWindow& NewWindow = Windows.Add( Window );
	NewWindow.Name = Window;
	NewWindow.bVisible = bVisible;
	return NewWindow;
}

void UDebugMenu::Window( FName Window, FName& OutWindow )
{
	FindOrAddWindow( Window, false );
	OutWindow = Window;
}

// Lines pile up until ClearWindow is called, so text that is written anew each frame needs a clear
// before it.
void UDebugMenu::WindowText( FName Window, const FString& Text, FLinearColor Color, bool SameLine, int32 Indent )
{
	if( FDebugWindow* const Existing = Windows.Find( Window ) )
	{
		FWindowText& Line = Existing->Lines.Emplace_GetRef();
		Line.Text = Text;
		Line.Color = Color;
		Line.SameLine = SameLine;
		Line.Indent = Indent;
	}
}

void UDebugMenu::WindowText( FName Window, const FString& Text, FName& OutWindow, FLinearColor Color, bool SameLine, int32 Indent )
{
	WindowText( Window, Text, Color, SameLine, Indent );
	OutWindow = Window;
}

void UDebugMenu::WindowKeyValue( FName Window, FName Key, const FString& Value )
{
	if( FDebugWindow* const Existing = Windows.Find( Window ) )
	{
		// Adding a key again replaces its value, so unlike lines of text, pairs can be refreshed
		// without clearing the window.
		Existing->KeyValues.Add( Key, Value );
	}
}

void UDebugMenu::WindowKeyValue( FName Window, FName Key, const FString& Value, FName& OutWindow )
{
	WindowKeyValue( Window, Key, Value );
	OutWindow = Window;
}

void UDebugMenu::ClearWindow( FName Window )
{
	if( FDebugWindow* const Existing = Windows.Find( Window ) )
	{
		// Only the lines go. The key-value pairs and the visibility stay.
		Existing->Lines.Empty();
	}
}

void UDebugMenu::ClearWindow( FName Window, FName& OutWindow )
{
	ClearWindow( Window );
	OutWindow = Window;
}

// ---------------------------------------------------------------------------------------------------------------------
// Calls

void UDebugMenu::InitCustomMenuItems()
{
	// The called functions may build more of the menu.
	const TMap<FName, TArray<FDebugMenuItem>> MenusNow = Menus;
	for( const auto& [ MenuName, Items ] : MenusNow )
	{
		for( const FDebugMenuItem& Each : Items )
		{
			FString Argument;
			if( Each.bSettings && Each.Type == EDebugMenuItemType::Slider )
			{
				Argument = FString::Printf( TEXT( "%f" ), Settings ? Settings->GetFloat( Each.Name, Each.Default ) : Each.Default );
			}
			else if( Each.bSettings && Each.Type == EDebugMenuItemType::CheckBox )
			{
				Argument = ( Settings ? Settings->GetBool( Each.Name, Each.bDefault ) : Each.bDefault ) ? TEXT( "1" ) : TEXT( "0" );
			}
			else
			{
				continue;
			}
			// The quotes keep a name with spaces together as one token. A slider "My Speed" with a
			// stored value of 2.5 gives the command "My Speed" 2.500000, with the quotes around
			// the name only.
			SetPendingCommand( FString::Printf( TEXT( "\"%s\" %s" ), *Each.Name.ToString(), *Argument ) );
			// Each command runs before the loop sets the next one, because there is room for only
			// one pending command.
			ExecutePendingCommand();
		}
	}
}

void UDebugMenu::ExecutePendingCommand()
{
	if( PendingCommand.IsEmpty() )
	{
		return;
	}
	// Taken out before the call: otherwise a function that executes the pending command would call itself without end.
	const FString Command = MoveTemp( PendingCommand );
	PendingCommand.Empty();
	FOutputDeviceNull Ignored;
	// The last argument allows functions that are not marked Exec to be called as well. Messages
	// go to a null device, so a command that matches no function passes unnoticed.
	CallFunctionByNameWithArguments( *Command, Ignored, nullptr, true );
}

bool UDebugMenu::GetCVarBool( const ANSICHAR* Name )
{
	const IConsoleVariable* const Variable = IConsoleManager::Get().FindConsoleVariable( ANSI_TO_TCHAR( Name ) );
	// A variable that does not exist reads as false.
	return Variable && Variable->GetBool();
}

void UDebugMenu::SetCVarBool( const ANSICHAR* Name, bool bValue )
{
	if( IConsoleVariable* const Variable = IConsoleManager::Get().FindConsoleVariable( ANSI_TO_TCHAR( Name ) ) )
	{
		// The console manager refuses a value set with a lower priority than the current one.
		// Passing on the variable's own priority bits lets the change through, even if the value
		// was last set from the console.
		Variable->Set( bValue ? TEXT( "1" ) : TEXT( "0" ), EConsoleVariableFlags( uint32( Variable->GetFlags() ) & ECVF_SetByMask ) );
	}
}
