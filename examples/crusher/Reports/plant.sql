-- What another system would fill: the crusher's hours. It makes a week of them up, to try the report with:
--   sqlite3 plant.sqlite <Reports/plant.sql
-- T ends the hour, MINUTES is how long the crusher ran in it.
CREATE TABLE CRUSHER_LOG (T TEXT PRIMARY KEY, TONS REAL, MINUTES INTEGER);

WITH RECURSIVE HOURS(N) AS (SELECT 0 UNION ALL SELECT N + 1 FROM HOURS WHERE N < 7 * 24),
RUN AS (SELECT strftime('%Y-%m-%d %H:00:00', 'now', 'localtime', -N || ' hours') AS T,
               CASE WHEN N % 12 = 5 THEN 25 ELSE 60 END AS MINUTES FROM HOURS)
INSERT INTO CRUSHER_LOG SELECT T, MINUTES * 320 / 60.0, MINUTES FROM RUN;
