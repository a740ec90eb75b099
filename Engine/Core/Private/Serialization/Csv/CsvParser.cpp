#include "Serialization/Csv/CsvParser.h"

FCsvParser::FCsvParser(FString SourceString)
	: Buffer(MoveTemp(SourceString))
{
	if (Buffer.IsEmpty())
	{
		return;
	}
	// The cells are written over the text that they are read from. A cell is never longer than its source, so no unread character is lost.
	const TCHAR* Read = Buffer.GetCharArray().GetData();
	TCHAR* Write = Buffer.GetCharArray().GetData();
	Read += *Read == u'\xfeff';
	while (*Read)
	{
		TArray<const TCHAR*>& Row = Rows.AddDefaulted_GetRef();
		for (bool bRowEnds = false; !bRowEnds;)
		{
			Row.Add(Write);
			bool bQuoted = false;
			for (;; ++Read)
			{
				if (*Read == u'"' && bQuoted && Read[1] == u'"')
				{
					*Write++ = *Read++;
				}
				else if (*Read == u'"')
				{
					bQuoted = !bQuoted;
				}
				else if (!*Read || (!bQuoted && (*Read == u',' || *Read == u'\n' || *Read == u'\r')))
				{
					break;
				}
				else
				{
					*Write++ = *Read;
				}
			}
			bRowEnds = *Read != u',';
			const TCHAR* Next = Read + (*Read != 0);
			Next += *Read == u'\r' && *Next == u'\n';
			*Write++ = 0;
			Read = Next;
		}
	}
}
