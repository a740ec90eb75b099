#pragma once

#include "Subsystems/GameInstanceSubsystem.h"
#include "KRDebugMenu.generated.h"

class AKRPlayerController;
class IConsoleVariable;
class UDebugFPSGraph;
class UDebugSettings;
class UEnhancedInputLocalPlayerSubsystem;
class UInputTrigger;
class UKRCheatManager;

TESSELLARIS_API DECLARE_LOG_CATEGORY_EXTERN( LogDebugMenu, Log, VeryVerbose );

UENUM()
enum class EDebugMenuItemType : uint8
{
	Menu, // Opens the menu of the same name.
	MenuItem,
	ToggleItem,
	ToggleWindow,
	Slider,
	SliderInt,
	CheckBox,
	ComboBox,
	CheckCVar,
	ComboCVar,
	Separator,
};

/** An item of a debug menu. Only the fields of its type are set. */
USTRUCT()
struct TESSELLARIS_API FDebugMenuItem
{
	GENERATED_BODY()

	/** Also the name of the menu's function that the item stands for. None for a separator. */
	FName Name;
	EDebugMenuItemType Type = EDebugMenuItemType::MenuItem;

	// --- A combo box. The choices are separated by vertical bars ---

	FString Choices;
	FString Selected;
	FString DefaultChoice;

	// --- A check box, a toggle item or a toggle for a window; only a check box has a value ---

	bool bValue = false;
	bool bDefault = false;

	// --- A slider ---

	float Min = 0.f;
	float Max = 0.f;
	float Value = 0.f;
	float Default = 0.f;

	/** Whether the debug settings keep the value, under the item's name. */
	bool bSettings = false;

	// --- An item for a console variable ---

	IConsoleVariable* CVar = nullptr;
	/** The label of each value. */
	TMap<int32, FString> CVarChoices;
};

/** A line of a debug window. */
USTRUCT()
struct TESSELLARIS_API FWindowText
{
	GENERATED_BODY()

	FString Text;
	FLinearColor Color = FLinearColor::White;
	/** Whether the text continues the line before. */
	bool SameLine = false;
	int32 Indent = 0;
};

/** A window of text that the debug menu can show. */
USTRUCT()
struct TESSELLARIS_API FDebugWindow
{
	GENERATED_BODY()

	FName Name;
	TArray<FWindowText> Lines;
	TMap<FName, FString> KeyValues;
	bool bVisible = false;
};

/** What the draw handlers of the debug menu receive. */
USTRUCT()
struct TESSELLARIS_API FDebugStickyDrawContext
{
	GENERATED_BODY()
};

DECLARE_MULTICAST_DELEGATE_OneParam( FOnDrawDebug, FDebugStickyDrawContext );

/**
 * A menu for developers. This class keeps its items and windows, and runs its commands; the game neither creates nor draws one.
 *
 * A content subclass fills the menu in ReceiveInit. For each item, it has a function of the same name, which gets the value of the item.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API UDebugMenu : public UObject
{
	GENERATED_BODY()

public:
	UWorld* GetWorld() const override;

	/** Returns the menu of the world's game instance, or null. */
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	static UDebugMenu* Get( UWorld* World );

	/** Builds the menu with the functions below. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Debug Menu" )
	void ReceiveInit();
	/** Calls the functions of the sliders and check boxes whose values the debug settings keep. Sliders for whole numbers are left out. */
	UFUNCTION()
	void InitCustomMenuItems();

	// --- Building the menu. Each function creates the menu if need be, appends an item and returns the menu's name, so that calls can be chained ---

	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void Item( FName Menu, FName Item, FName& OutMenu );
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void ToggleItem( FName Menu, FName Item, FName& OutMenu, bool bDefault, bool bSettings );
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void CheckBox( FName Menu, FName Item, FName& OutMenu, bool bDefault, bool bSettings );
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void Slider( FName Menu, FName Item, FName& OutMenu, float Min, float Max, bool bInt, float Default, bool bSettings );
	/** The choices are separated by vertical bars, and the first one is selected. */
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void ComboBox( FName Menu, FName Item, FName& OutMenu, const FString& Choices, const FString& Default, bool bSettings );
	/** These two append nothing if there is no such console variable. */
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void CheckCVar( FName Menu, FName Item, const FString& CVar, FName& OutMenu );
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void ComboCVar( FName Menu, FName Item, FName& OutMenu, const FString& CVar, const TMap<int32, FString>& Choices );
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void Separator( FName Menu, FName& OutMenu );
	/** Appends an item that opens a menu of its own name. Returns the name of that menu, so that the next calls fill it. */
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void SubMenu( FName Menu, FName Item, FName& OutSubMenu );
	/** Appends an item that shows and hides a window. With bSettings, the window is now shown or hidden as the debug settings say. */
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void ToggleWindow( FName Menu, FName Window, FName& OutMenu, bool bDefault, bool bSettings );

	// --- Windows. Only the first function creates one; the others do nothing without it ---

	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void Window( FName Window, FName& OutWindow );
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void WindowText( FName Window, const FString& Text, FName& OutWindow, FLinearColor Color, bool SameLine, int32 Indent );
	void WindowText( FName Window, const FString& Text, FLinearColor Color = FLinearColor::White, bool SameLine = false, int32 Indent = 0 );
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void WindowKeyValue( FName Window, FName Key, const FString& Value, FName& OutWindow );
	void WindowKeyValue( FName Window, FName Key, const FString& Value );
	/** Removes the lines of the window, but not its keys and values. */
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void ClearWindow( FName Window, FName& OutWindow );
	void ClearWindow( FName Window );

	FName FindOrAddMenu( FName Menu );
	/** A window that exists already keeps its visibility. */
	FDebugWindow& FindOrAddWindow( FName Window, bool bVisible );
	/** Returns false for the names of the functions that build the menu, because an item is also the name of a function. */
	static bool IsValidMenuItemName( FName Item );

	const TMap<FName, TArray<FDebugMenuItem>>& GetMenus() const { return Menus; }
	const TArray<FName>& GetSubMenus() const { return SubMenus; }
	const TMap<FName, FDebugWindow>& GetWindows() const { return Windows; }

	// --- Calls of the menu's own functions ---

	/** Sets the call that ExecutePendingCommand makes: the name of the function in quotes, and its arguments. */
	void SetPendingCommand( const FString& Command ) { PendingCommand = Command; }
	void ExecutePendingCommand();

	/** Returns false if there is no such console variable. */
	static bool GetCVarBool( const ANSICHAR* Name );
	static void SetCVarBool( const ANSICHAR* Name, bool bValue );

	/** Splits the text at each of the delimiters, and keeps empty pieces. */
	static TArray<FString> SplitString( const FString& Text, const TSet<TCHAR>& Delimiters );

	// --- Commands for the items. Those that cheat do nothing without a cheat manager ---

	/** Loads a save for testing, and stops the time of day. */
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void LoadGameByName( const FString& SaveName );
	/** Saves the game in the session "QA": under the name of its session or, if it belongs to "QA" already, under the name that was loaded last. */
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void MigrateToQASession();
	/**
	 * Gives full stacks of each content class below BaseClass whose name ends with one of the names; a single item if Count is 0. With a count of -1,
	 * the classes are tapes, which are unlocked.
	 */
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	void GiveItemsByName( TSubclassOf<UObject> BaseClass, const TArray<FString>& Names, int32 Count );

	/** Returns the subsystem of the world's first local player, or null. */
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	UEnhancedInputLocalPlayerSubsystem* GetEnhancedInputSubsystem() const;
	/** Returns the kinds of the triggers, and for a chord the name of its action, each followed by a blank. */
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	FString DescribeTriggers( const TArray<UInputTrigger*>& Triggers ) const;
	/** Returns the states that the triggers report for debugging, or an empty text if none reports any. */
	UFUNCTION( BlueprintCallable, Category = "Debug Menu" )
	FString DescribeTriggerStates( const TArray<UInputTrigger*>& Triggers ) const;

	/** Whoever creates the menu sets this. */
	UPROPERTY( BlueprintReadWrite, Category = "Debug Menu" )
	TObjectPtr<UDebugSettings> Settings;

	FOnDrawDebug OnDrawDebug;

	bool bOpen = true;

	UPROPERTY()
	TObjectPtr<UDebugFPSGraph> FPSGraph;

private:
	/** Appends an item and returns it, or null if it may not have this name. */
	FDebugMenuItem* AddItem( FName Menu, FName Item, EDebugMenuItemType Type, FName& OutMenu );
	/** Like AddItem, for an existing console variable. */
	FDebugMenuItem* AddCVarItem( FName Menu, FName Item, EDebugMenuItemType Type, const FString& CVar, FName& OutMenu );

	AKRPlayerController* GetPlayerController() const;
	/** Returns null if the controller is null or has no cheats. */
	static UKRCheatManager* GetCheatManager( const AKRPlayerController* Controller );

	FString PendingCommand;
	/** The save that was last loaded through the menu. */
	FString LastLoadedSaveName;

	/** The menus in the order of their creation. */
	TMap<FName, TArray<FDebugMenuItem>> Menus;
	/** The menus that SubMenu has created. */
	TArray<FName> SubMenus;
	TMap<FName, FDebugWindow> Windows;
};

/** Holds the debug menu of a game instance. It stays null until somebody outside this module sets it. */
UCLASS()
class TESSELLARIS_API UDebugMenuSubsystem : public UGameInstanceSubsystem
{
	GENERATED_BODY()

public:
	void Initialize( FSubsystemCollectionBase& collection ) override {}
	void Deinitialize() override {}

	UPROPERTY()
	TObjectPtr<UDebugMenu> DebugMenu;
};
