#pragma once

#include "AlteredProject.h"
#include "Math/RandomStream.h"
#include "UObject/ContentFile.h"

#include <map>
#include <vector>

class FProperty;
class UObject;

/**
 * Makes the mistakes of designers in a project: an empty reference, an empty list, a number that is 0, negative or huge, a class that names itself, a file that is
 * gone. The number of a round decides which ones. Consecutive rounds get to every property that a designer can change, and then to them all again with other values.
 */
class FMistakes
{
public:
	/** Loads the whole content of the sample game, to learn which properties there are. */
	FMistakes();

	/** Returns after how many rounds every property has had its turn. */
	int32 GetNumRoundsForAll() const;

	/** Makes the mistakes of a round, and returns a line for each. */
	std::string Make(const FAlteredProject& Project, int32 Round) const;

private:
	/** A section of a content file that can set a property. */
	struct FPlace
	{
		std::string Package; // below Content
		int32 Section;
		const UObject* Object; // what the section describes
	};
	struct FEntry
	{
		const FProperty* Property;
		std::vector<FPlace> Places;
	};

	void AddPlaces(const FContentFile& File, std::map<std::string, FEntry>& OutEntries) const;
	/** Sets a property to a wrong value in one place, or in all that can set it. */
	static std::string SpoilProperty(const FAlteredProject& Project, const FEntry& Entry, FRandomStream& Random);
	static std::string SpoilConfiguration(const FAlteredProject& Project, FRandomStream& Random);
	std::string SpoilFile(const FAlteredProject& Project, FRandomStream& Random) const;

	/** In a random order that is always the same. */
	std::vector<FEntry> Entries;
	std::vector<std::string> Packages;
};
