#pragma once

#include "CoreMinimal.h"
#include "Debug/KRCheatBoardSelectionData.h"
#include "Styling/SlateColor.h"
#include "UObject/StructOnScope.h"

class FCheatMenuCategory;
class FReferenceCollector;
class IKRCheatBoardParameterFilter;
class SCheatTreeView;

enum class ECheatMenuElementType : uint8
{
	Category = 1,
	CheatToggle = 2,
	Cheat = 3,
	Param = 4,
};

/** The kind of value that an option of a parameter stands for. */
enum class ECheatMenuParamType : uint8
{
	Bool = 1,
	Number = 2,
	Object = 3,
	Text = 4,
};

/**
 * An element of the tree that the cheat board shows. Parents own their children.
 *
 * Names are compared without regard to case. Elements hold engine objects by plain pointers, which the board reports to the garbage collector through
 * AddReferencedObjects. Game thread only.
 */
class TESSELLARIS_API FCheatMenuElement : public TSharedFromThis<FCheatMenuElement>
{
public:
	FCheatMenuElement( const TSharedPtr<FCheatMenuCategory>& parent, const FString& name );
	virtual ~FCheatMenuElement() = default;

	virtual ECheatMenuElementType GetType() const = 0;
	virtual void AddReferencedObjects( FReferenceCollector& collector ) {}
	/** Calls the callback for this element and then for its children, or with bRecursive for all of its descendants. */
	virtual void ForEachElement( TFunctionRef<void( const TSharedPtr<FCheatMenuElement>& )> callback, bool bRecursive );
	virtual int16 GetSortValue() const { return SortValue; }
	/** Returns whether the name fits the search string, which must be in lower case. */
	virtual bool IsMatchingSearchString( const FString& InSearchString ) const;
	/** Hides the element if it does not match, and returns whether it is hidden. A category is hidden if it has no visible child. */
	virtual bool FilterElementRecursive( const FString& InSearchString );
	virtual void SortRecursive() {}
	/** Returns the first visible element below this one that is no category, or this one if it is none; null if there is none. */
	virtual TSharedPtr<FCheatMenuElement> GetFirstNonFilteredSubItem();
	/** Expands this category and all categories below it, as far as they are visible. */
	virtual void ExpandElementRecursive( const TSharedPtr<SCheatTreeView>& treeView ) {}

	/** Expands the categories around the element, so that the tree shows it. */
	void RequestItemExpansion( const TSharedPtr<SCheatTreeView>& treeView ) const;
	/** Returns the first element with the name among this one and its children, or with bRecursive its descendants; null if there is none. */
	TSharedPtr<FCheatMenuElement> FindElement( const FString& name, bool bRecursive );

	/**
	 * Returns whether the search string occurs in the text, with a few slips of typing: letters that are swapped, missing or too many, and blanks. It
	 * allows one slip, from 8 characters on two that do not follow each other, and none in the first two characters. Regards the case.
	 */
	static bool LenientStringMatch( const FString& str, const FString& search );

	bool operator<( const FCheatMenuElement& other ) const;
	bool operator>( const FCheatMenuElement& other ) const { return other < *this; }
	bool operator==( const FString& name ) const { return Name.Equals( name, ESearchCase::IgnoreCase ); }

	FString Name;
	/** The category that lists the element. Null for a root, and for the lists of options. */
	TWeakPtr<FCheatMenuCategory> Parent;
	/** Lower values are listed first. */
	int16 SortValue = 0;
	bool bIsFiltered = false;
};

/** A category of cheats, or a list of options. */
class TESSELLARIS_API FCheatMenuCategory : public FCheatMenuElement
{
public:
	using FCheatMenuElement::FCheatMenuElement;

	ECheatMenuElementType GetType() const override { return ECheatMenuElementType::Category; }
	void AddReferencedObjects( FReferenceCollector& collector ) override;
	void ForEachElement( TFunctionRef<void( const TSharedPtr<FCheatMenuElement>& )> callback, bool bRecursive ) override;
	/** Categories come before the other elements, unless these have very low values. */
	int16 GetSortValue() const override { return int16( SortValue - 500 ); }
	bool FilterElementRecursive( const FString& InSearchString ) override;
	void SortRecursive() override;
	TSharedPtr<FCheatMenuElement> GetFirstNonFilteredSubItem() override;
	void ExpandElementRecursive( const TSharedPtr<SCheatTreeView>& treeView ) override;

	/** Returns the direct child of this name that is a category, or null. */
	TSharedPtr<FCheatMenuCategory> FindCategory( const FString& name ) const;

	TArray<TSharedPtr<FCheatMenuElement>> Children;
};

/** A cheat that is run: a reflected function and the object that it is called on. */
class TESSELLARIS_API FCheatMenuObject : public FCheatMenuElement
{
public:
	FCheatMenuObject( const TSharedPtr<FCheatMenuCategory>& parent, UFunction* function, UObject* object );

	ECheatMenuElementType GetType() const override { return ECheatMenuElementType::Cheat; }
	void AddReferencedObjects( FReferenceCollector& collector ) override;

	/** Calls the function with the values in Params. */
	void ExecuteCheat();

	/** Returns what the board remembers of a parameter. */
	FCheatBoardParamSelectionData GetParamSelectionData( FName paramName ) const;
	/** Remembers the selection, or forgets the parameter if the selection is empty, and saves the configuration. */
	void SetParamSelectionData( FName paramName, const FCheatBoardParamSelectionData& selection ) const;
	/** Returns the filter that the cheat has for a parameter, or the default one. */
	TSharedPtr<IKRCheatBoardParameterFilter> GetParameterFilter( FName paramName, TSharedPtr<IKRCheatBoardParameterFilter> defaultFilter ) const;

	UFunction* Function;
	/** The values of the parameters. They stay from one run to the next. */
	FStructOnScope Params;
	UObject* CheatManager;
	/** The function that returns the cheat's own filters for its parameters, or null. */
	UFunction* ParamFilterFunction = nullptr;
};

/** A cheat that is on or off: a function that sets the state, and another one that returns it. */
class TESSELLARIS_API FCheatMenuCheatToggle : public FCheatMenuElement
{
public:
	FCheatMenuCheatToggle( const TSharedPtr<FCheatMenuCategory>& parent, UFunction* setter, UFunction* getter, UObject* object );

	ECheatMenuElementType GetType() const override { return ECheatMenuElementType::CheatToggle; }
	void AddReferencedObjects( FReferenceCollector& collector ) override;

	/** Each of these asks the object anew. */
	bool GetCheatToggleState() const;
	FText GetStateText() const;
	FSlateColor GetStateTextColor() const;
	void SetCheatToggleState( bool isOn ) const;

	UFunction* SetterFunction;
	UFunction* GetterFunction;
	UObject* CheatManager;
};

/** An option that can be chosen for a parameter. */
class TESSELLARIS_API FCheatMenuParam : public FCheatMenuElement
{
public:
	FCheatMenuParam( const TSharedPtr<FCheatMenuCategory>& parent, const FString& name );
	FCheatMenuParam( const TSharedPtr<FCheatMenuCategory>& parent, const FString& name, UObject* value );
	FCheatMenuParam( const TSharedPtr<FCheatMenuCategory>& parent, const FString& name, int64 value );
	FCheatMenuParam( const TSharedPtr<FCheatMenuCategory>& parent, const FString& name, bool value );

	ECheatMenuElementType GetType() const override { return ECheatMenuElementType::Param; }
	void AddReferencedObjects( FReferenceCollector& collector ) override;

	ECheatMenuParamType ParamType = ECheatMenuParamType::Text;
	bool BoolValue = false;
	int64 NumberValue = 0;
	/** A class or an asset. */
	UObject* ObjectValue = nullptr;
};
